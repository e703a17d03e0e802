/** c: common words, labels and buttons. */
export const commonDictionary = {
  assignToMe: { en: 'Assign to me', sp: 'Asignarme', fr: "M'attribuer", ar: 'تعيين لي' },
  back: { en: 'Back', sp: 'Atrás', fr: 'Retour', ar: 'رجوع' },
  close: { en: 'Close', sp: 'Cerrar', fr: 'Fermer', ar: 'إغلاق' },
  create: { en: 'Create', sp: 'Crear', fr: 'Créer', ar: 'إنشاء' },
  estimator: { en: 'Estimator', sp: 'Estimador', fr: 'Estimateur', ar: 'مقدّر التكلفة' },
  fieldWorker: { en: 'Field worker', sp: 'Trabajador de campo', fr: 'Travailleur de terrain', ar: 'عامل ميداني' },
  language: { en: 'Language', sp: 'Idioma', fr: 'Langue', ar: 'اللغة' },
  loading: { en: 'Loading...', sp: 'Cargando...', fr: 'Chargement...', ar: 'جارٍ التحميل...' },
  no: { en: 'No', sp: 'No', fr: 'Non', ar: 'لا' },
  notAdded: { en: 'Not added', sp: 'Sin agregar', fr: 'Non ajouté', ar: 'غير مضاف' },
  notAssigned: { en: 'Unassigned', sp: 'Sin asignar', fr: 'Non attribué', ar: 'غير معيَّن' },
  userProfile: { en: 'User profile', sp: 'Perfil de usuario', fr: "Profil d'utilisateur", ar: 'الملف الشخصي' },
  yes: { en: 'Yes', sp: 'Sí', fr: 'Oui', ar: 'نعم' },
};
