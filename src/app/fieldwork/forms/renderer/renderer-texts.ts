const REQUIRED = 'required requiredDayField requiredDayEmpty requiredMonthField requiredYearField';
const WRONG = 'pattern invalid_regex custom array nonarray array_nonempty unique number';
const DATE = 'invalid_date invalidDate invalid_day invalidDay';
const LISTED = 'invalidOption valueIsNotAvailable select';

/** Keys of messages that end with a limit: the text before it, and the renderer's name for it. */
const LIMITS: [key: string, text: string, limit: string][] = [
  ['min', 'fo.tooSmall', 'min'],
  ['max', 'fo.tooLarge', 'max'],
  ['minYear', 'fo.tooSmall', 'minYear'],
  ['maxYear', 'fo.tooLarge', 'maxYear'],
  ['minLength', 'fo.fewestCharacters', 'length'],
  ['maxLength', 'fo.mostCharacters', 'length'],
  ['minWords', 'fo.fewestWords', 'length'],
  ['maxWords', 'fo.mostWords', 'length'],
  ['minSelectedCount', 'fo.fewestChoices', 'minCount'],
  ['maxSelectedCount', 'fo.mostChoices', 'maxCount'],
  ['minDate', 'fo.earliest', 'minDate'],
  ['maxDate', 'fo.latest', 'maxDate'],
  ['fileTooSmall', 'fo.smallestFile', 'size'],
  ['fileTooBig', 'fo.largestFile', 'size'],
  ['wrongFileType', 'fo.fileTypes', 'pattern'],
];

/**
 * The form renderer's built-in texts. An error message stands below its field, so it doesn't repeat the field's name.
 */
export function rendererTexts(
  text: (key: string) => string,
  language: string,
): Record<string, string> {
  const all = (keys: string, words: string) =>
    Object.fromEntries(keys.split(' ').map((key) => [key, words]));
  return {
    ...all(REQUIRED, text('fo.required')),
    ...all(WRONG, text('fo.wrong')),
    ...all(DATE, text('fo.date')),
    ...all(LISTED, text('fo.chooseListed')),
    ...Object.fromEntries(LIMITS.map(([key, words, limit]) => [key, `${text(words)}{{${limit}}}`])),
    invalid_email: text('fo.email'),
    invalid_url: text('fo.address'),
    time: text('fo.time'),
    mask: text('fo.incomplete'),
    unsavedRowsError: text('fo.saveRow'),
    invalidRowsError: text('fo.checkRows'),
    invalidRowError: text('fo.checkRow'),
    ...all('error submitError', text('fo.checkFields')),
    complete: '\u200b', // the page says so once the form is taken
    submit: text('c.send'),
    // what the form builder writes unless the author changes it
    Submit: text('c.send'),
    'Sign above': text('x.signHere'),
    cancel: text('c.cancel'),
    Cancel: text('c.cancel'),
    save: text('c.save'),
    edit: text('c.edit'),
    remove: text('c.delete'),
    yes: text('c.yes'),
    no: text('c.no'),
    loading: text('c.loading'),
    noResultsFound: text('c.notFound'),
    noChoices: text('c.notFound'),
    typeToSearch: text('fo.typeToSearch'),
    'Type to search': text('fo.typeToSearch'),
    characters: text('s.characters'),
    words: text('fo.words'),
    typeCount: '{{count}} {{type}}',
    typeRemaining: `{{remaining}} {{type}} ${text('s.remaining')}`,
    addAnother: text('fo.addAnother'),
    'Add Another': text('fo.addAnother'),
    'Browse Files': text('md.chooseFiles'),
    ...dateTexts(language),
    'numeric only': '\u200b',
    dropFilesToAttach: '\u200b', // the button below it says enough
  };
}

/** The form renderer's texts for day, month and year, and for the names of the months. */
function dateTexts(language: string): Record<string, string> {
  const parts = new Intl.DisplayNames(language, { type: 'dateTimeField' });
  const months = new Intl.DateTimeFormat(language, { month: 'long' });
  const monthKeys = new Intl.DateTimeFormat('en', { month: 'long' });
  const days = Array.from({ length: 12 }, (_, month) => new Date(2000, month, 1));
  const upper = (word = '') => word.charAt(0).toUpperCase() + word.slice(1);
  return Object.fromEntries([
    ...['day', 'month', 'year'].map((part) => [part, upper(parts.of(part))]),
    ...days.map((day) => [monthKeys.format(day), upper(months.format(day))]),
  ]) as Record<string, string>;
}
