/** A tool of the HTML editor. Its `command` is one of `document.execCommand`, or handled by the editor itself. */
export interface HtmlTool {
  command: string;
  icon: string;
  /** Translation key of the tool's name. */
  name: string;
  choices?: HtmlChoice[];
}

export interface HtmlChoice {
  value: string;
  /** Translation key of the choice's name, or the name itself. */
  name: string;
  /** Text after the choice's name. */
  suffix?: string;
  color?: string;
}

const tool = (command: string, icon: string, name: string, choices?: HtmlChoice[]): HtmlTool => ({
  command,
  icon,
  name,
  choices,
});

const STYLES: HtmlChoice[] = [
  { value: '<p>', name: 'x.paragraph' },
  ...[1, 2, 3, 4].map((level) => ({
    value: `<h${level}>`,
    name: 'x.heading',
    suffix: String(level),
  })),
];
const SIZES = [8, 10, 12, 14, 16, 18, 24, 36, 48].map((size) => ({
  value: `${size}pt`,
  name: `${size} pt`,
}));
const COLORS = Object.entries({
  '#000000': 'x.colorBlack',
  '#5f6b64': 'x.colorGrey',
  '#ffffff': 'x.colorWhite',
  '#c23616': 'x.colorRed',
  '#e1b12c': 'x.colorYellow',
  '#1e8a3c': 'x.colorGreen',
  '#0a74c4': 'x.colorBlue',
  '#192a56': 'x.colorNavy',
  '#7a5fd0': 'x.colorPurple',
}).map(([color, name]) => ({ value: color, color, name }));
const EMOJI = [
  '😀',
  '🙂',
  '😉',
  '👍',
  '🙏',
  '👋',
  '🎉',
  '❤️',
  '✅',
  '⚠️',
  '📞',
  '📅',
  '🌳',
  '🌲',
  '🍂',
  '🪵',
].map((value) => ({ value, name: value }));

/** The tools of the HTML editor, in two rows on a wide screen. */
export const HTML_TOOLS: HtmlTool[][] = [
  [
    tool('undo', 'undo', 'x.undo'),
    tool('redo', 'redo', 'x.redo'),
    tool('formatBlock', 'heading', 'x.textStyle', STYLES),
    tool('fontSize', 'text-size', 'x.textSize', SIZES),
    tool('bold', 'bold', 'x.bold'),
    tool('italic', 'italic', 'x.italic'),
    tool('justifyLeft', 'text', 'x.alignLeft'),
    tool('justifyCenter', 'align-center', 'x.alignCenter'),
    tool('justifyRight', 'align-right', 'x.alignRight'),
    tool('justifyFull', 'align-justify', 'x.justify'),
    tool('insertUnorderedList', 'list', 'x.bulletList'),
    tool('insertOrderedList', 'list-ordered', 'x.numberedList'),
  ],
  [
    tool('outdent', 'outdent', 'x.outdent'),
    tool('indent', 'indent', 'x.indent'),
    tool('foreColor', 'text-color', 'x.textColor', COLORS),
    tool('backColor', 'highlighter', 'x.backgroundColor', COLORS),
    tool('insertText', 'smile', 'x.emoji', EMOJI),
    tool('insertImage', 'image', 'x.insertImage'),
    tool('createLink', 'link', 'x.insertLink'),
    tool('insertHorizontalRule', 'minus', 'x.horizontalLine'),
    tool('paste', 'paste', 'x.paste'),
    tool('print', 'printer', 'x.print'),
    tool('preview', 'eye', 'c.preview'),
    tool('source', 'code', 'x.htmlSource'),
    tool('fullScreen', 'fullscreen', 'x.fullScreen'),
  ],
];

/** Commands whose buttons stay pressed while they apply to the text at the caret. */
export const TOGGLES = HTML_TOOLS.flat()
  .map(({ command }) => command)
  .filter((command) => /^(bold|italic|justify|insert.*List)/.test(command));

/** A mail's HTML, split around the content of its body. Only that is edited; the rest is kept as it is. */
export interface HtmlParts {
  before: string;
  body: string;
  after: string;
}

export function splitHtml(html: string): HtmlParts {
  const before = /^[^]*?<body\b[^>]*>|^[^]*?<\/head>/i.exec(html)?.[0] ?? '';
  const after = before && (/(<\/body>[^]*|<\/html>\s*)$/i.exec(html)?.[0] ?? '');
  return { before, body: html.slice(before.length, html.length - after.length), after };
}

/** Converts a typed address to a URL that a mail may contain; an empty text for other kinds of addresses. */
export function linkAddress(typed: string): string {
  const address = typed.trim();
  if (/^(https?:\/\/|mailto:|tel:)\S+$/i.test(address)) return address;
  if (/^[^\s@:/]+@[^\s@:/]+$/.test(address)) return `mailto:${address}`;
  return /^[^\s:/]+\.[^\s:/]+(:\d+)?([/?#]\S*)?$/.test(address) ? `https://${address}` : '';
}
