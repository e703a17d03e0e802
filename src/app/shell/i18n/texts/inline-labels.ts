/** Texts of group `i`: labels in front of a value. */
export const inlineLabelsDictionary = {
  filter: { en: 'Filter:', sp: 'Filtro:', fr: 'Filtre :', ar: 'تصفية:' },
  notes: { en: 'Notes:', sp: 'Notas:', fr: 'Notes :', ar: 'ملاحظات:' },
  tasks: { en: 'Tasks:', sp: 'Tareas:', fr: 'Tâches :', ar: 'مهام:' },
};
