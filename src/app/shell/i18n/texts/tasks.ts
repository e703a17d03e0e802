/** Texts of group `t`: tasks, and the busy times in forms. */
export const tasksDictionary = {
  taskDetails: { en: 'Task details', sp: 'Detalles de la tarea', fr: 'Détails de la tâche', ar: 'تفاصيل المهمة' },
  taskCreatedBy: { en: 'Task created by:', sp: 'Tarea creada por:', fr: 'Tâche créée par :', ar: 'منشئ المهمة:' },
  taskDescription: { en: 'Task description...', sp: 'Descripción de la tarea...', fr: 'Description de la tâche...', ar: 'وصف المهمة...' },
  newTask: { en: 'New task', sp: 'Nueva tarea', fr: 'Nouvelle tâche', ar: 'مهمة جديدة' },
  editTask: { en: 'Edit task', sp: 'Editar tarea', fr: 'Modifier la tâche', ar: 'تعديل المهمة' },
  startTime: { en: 'Start time', sp: 'Hora de inicio', fr: 'Heure de début', ar: 'وقت البدء' },
  finishTime: { en: 'Finish time', sp: 'Hora de fin', fr: 'Heure de fin', ar: 'وقت الانتهاء' },
  officeTask: { en: 'Office task', sp: 'Tarea de oficina', fr: 'Tâche de bureau', ar: 'مهمة مكتبية' },
  addTask: { en: 'Add task', sp: 'Agregar tarea', fr: 'Ajouter une tâche', ar: 'إضافة مهمة' },
  saveTask: { en: 'Save task', sp: 'Guardar tarea', fr: 'Enregistrer la tâche', ar: 'حفظ المهمة' },
  busyTime: { en: 'Busy time', sp: 'Horarios ocupados', fr: 'Plages occupées', ar: 'الأوقات المشغولة' },
  synchronizingData: { en: 'Synchronizing data, please wait.', sp: 'Sincronizando datos, espere.', fr: 'Synchronisation des données, veuillez patienter.', ar: 'جارٍ مزامنة البيانات، يرجى الانتظار.' },
  lastOnlineSynchronization: { en: 'Last online synchronization.', sp: 'Última sincronización en línea.', fr: 'Dernière synchronisation en ligne.', ar: 'آخر مزامنة عبر الإنترنت.' },
  sentMeanwhile: { en: 'This task has been sent meanwhile. Please change it in the agenda.', sp: 'Esta tarea se envió mientras tanto. Modifíquela en la agenda.', fr: 'Cette tâche a été envoyée entre-temps. Veuillez la modifier dans l’agenda.', ar: 'أُرسلت هذه المهمة في هذه الأثناء. يرجى تعديلها في جدول المواعيد.' },
  tasksFilters: { en: 'Tasks filters', sp: 'Filtros de tareas', fr: 'Filtres des tâches', ar: 'عوامل تصفية المهام' },
};
