/** x: names of icons and places that have no text elsewhere; mostly heard from a screen reader. */
export const namesDictionary = {
  changePicture: { en: 'Change picture', sp: 'Cambiar foto', fr: 'Changer la photo', ar: 'تغيير الصورة' },
  choosePicture: { en: 'Choose a JPEG or PNG picture', sp: 'Elija una imagen JPEG o PNG', fr: 'Choisissez une image JPEG ou PNG', ar: 'اختر صورة بصيغة JPEG أو PNG' },
  darkMode: { en: 'Dark mode', sp: 'Modo oscuro', fr: 'Mode sombre', ar: 'الوضع الداكن' },
  hidePassword: { en: 'Hide password', sp: 'Ocultar contraseña', fr: 'Masquer le mot de passe', ar: 'إخفاء كلمة المرور' },
  menu: { en: 'Menu', sp: 'Menú', fr: 'Menu', ar: 'القائمة' },
  messages: { en: 'Messages', sp: 'Mensajes', fr: 'Messages', ar: 'الرسائل' },
  nextWeek: { en: 'Next week', sp: 'Semana siguiente', fr: 'Semaine suivante', ar: 'الأسبوع التالي' },
  notCopied: { en: 'Could not copy to the clipboard', sp: 'No se pudo copiar al portapapeles', fr: 'Impossible de copier dans le presse-papiers', ar: 'تعذر النسخ إلى الحافظة' },
  previousWeek: { en: 'Previous week', sp: 'Semana anterior', fr: 'Semaine précédente', ar: 'الأسبوع السابق' },
  showPassword: { en: 'Show password', sp: 'Mostrar contraseña', fr: 'Afficher le mot de passe', ar: 'إظهار كلمة المرور' },
};
