/** Texts of group `fo`: built-in messages of the fields in company forms. */
export const formsDictionary = {
  required: { en: 'Fill this in', sp: 'Complete este campo', fr: 'Remplissez ce champ', ar: 'املأ هذا الحقل' },
  wrong: { en: 'Check this value', sp: 'Revise este valor', fr: 'Vérifiez cette valeur', ar: 'تحقق من هذه القيمة' },
  tooSmall: { en: 'At least: ', sp: 'Mínimo: ', fr: 'Au moins : ', ar: 'على الأقل: ' },
  tooLarge: { en: 'At most: ', sp: 'Máximo: ', fr: 'Au plus : ', ar: 'على الأكثر: ' },
  checkFields: { en: 'Check the marked fields', sp: 'Revise los campos marcados', fr: 'Vérifiez les champs marqués', ar: 'تحقق من الحقول المحددة' },
  listNeedsNetwork: { en: 'This list needs the network. It loads as soon as there is a connection.', sp: 'Esta lista necesita conexión a internet. Se cargará en cuanto haya conexión.', fr: 'Cette liste a besoin du réseau. Elle se chargera dès que la connexion reviendra.', ar: 'تحتاج هذه القائمة إلى الشبكة. سيتم تحميلها فور عودة الاتصال.' },
  listFailed: { en: 'This list could not be loaded', sp: 'No se pudo cargar esta lista', fr: 'Impossible de charger cette liste', ar: 'تعذر تحميل هذه القائمة' },
  typeToSearch: { en: 'Type to search', sp: 'Escriba para buscar', fr: 'Tapez pour rechercher', ar: 'اكتب للبحث' },
  addAnother: { en: 'Add another', sp: 'Agregar otro', fr: 'Ajouter un autre', ar: 'إضافة آخر' },
};
