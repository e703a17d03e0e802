/** s: titles and messages of screens that have no group of their own. */
export const systemDictionary = {
  globalSearch: { en: 'Global search', sp: 'Búsqueda global', fr: 'Recherche globale', ar: 'البحث الشامل' },
  leadMap: { en: 'Lead map', sp: 'Mapa de prospectos', fr: 'Carte des prospects', ar: 'خريطة العملاء المحتملين' },
  sureLastAppVersion: { en: 'Make sure that you are using the latest version of the App', sp: 'Asegúrese de usar la versión más reciente de la aplicación', fr: "Assurez-vous d'utiliser la dernière version de l'application", ar: 'تأكد من أنك تستخدم أحدث إصدار من التطبيق' },
  uploadingFiles: { en: 'Uploading files:', sp: 'Subiendo archivos:', fr: 'Téléversement des fichiers :', ar: 'جارٍ رفع الملفات:' },
};
