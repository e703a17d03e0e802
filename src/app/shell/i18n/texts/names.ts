/** x: names of icons and places that have no text elsewhere; mostly heard from a screen reader. */
export const namesDictionary = {
  darkMode: { en: 'Dark mode', sp: 'Modo oscuro', fr: 'Mode sombre', ar: 'الوضع الداكن' },
  hidePassword: { en: 'Hide password', sp: 'Ocultar contraseña', fr: 'Masquer le mot de passe', ar: 'إخفاء كلمة المرور' },
  menu: { en: 'Menu', sp: 'Menú', fr: 'Menu', ar: 'القائمة' },
  messages: { en: 'Messages', sp: 'Mensajes', fr: 'Messages', ar: 'الرسائل' },
  notCopied: { en: 'Could not copy to the clipboard', sp: 'No se pudo copiar al portapapeles', fr: 'Impossible de copier dans le presse-papiers', ar: 'تعذر النسخ إلى الحافظة' },
  showPassword: { en: 'Show password', sp: 'Mostrar contraseña', fr: 'Afficher le mot de passe', ar: 'إظهار كلمة المرور' },
};
