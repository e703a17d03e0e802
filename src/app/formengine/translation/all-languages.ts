/**
 * Turns a text table into a list of languages once, when the module loads. Semicolons separate the
 * rows and vertical bars the fields of a row, which become the code, the English name and the
 * language's own name. A row may leave out the third field, and the English name then takes its
 * place, so that readers of `origin` need no fallback. The list keeps the order of the table.
 */
export interface Language {
  /**
   * Two or three letters, in some rows with a further part after a hyphen, as in `zh-CN` and
   * `mni-Mtei`.
   */
  code: string;
  /** English name of the language. */
  name: string;
  /** Name of the language in the language itself. */
  origin: string;
}

// Part of this file's interface, not used by the app's screens.

/** The languages as code, name, and the language's own name where it differs. */
const rows = `
af|Afrikaans; sq|Albanian|shqip; am|Amharic|አማርኛ; ar|Arabic|العربية; hy|Armenian|հայերեն; as|Assamese|অসমীয়া;
ay|Aymara|Aymar aru; az|Azerbaijani|azərbaycan; bm|Bambara|bamanakan; eu|Basque|euskara;
be|Belarusian|беларуская; bn|Bengali|বাংলা; bho|Bhojpuri|भोजपुरी; bs|Bosnian|bosanski; bg|Bulgarian|български;
ca|Catalan|català; ceb|Cebuano; zh-CN|Chinese (Simplified)|简体中文; zh-TW|Chinese (Traditional)|繁體中文;
co|Corsican|corsu; hr|Croatian|hrvatski; cs|Czech|čeština; da|Danish|dansk; dv|Dhivehi|ދިވެހި; doi|Dogri|डोगरी;
nl|Dutch|Nederlands; en|English (American); en-GB|English (British); en-AU|English (Australian); eo|Esperanto;
et|Estonian|eesti; ee|Ewe|Eʋegbe; fil|Filipino (Tagalog)|Filipino; fi|Finnish|suomi; fr|French|Français;
fy|Frisian|Frysk; gl|Galician|galego; ka|Georgian|ქართული; de|German|Deutsch; el|Greek|Ελληνικά;
gn|Guarani|avañe’ẽ; gu|Gujarati|ગુજરાતી; ht|Haitian Creole|kreyòl ayisyen; ha|Hausa; haw|Hawaiian|ʻŌlelo Hawaiʻi;
he|Hebrew|עברית; hi|Hindi|हिन्दी; hmn|Hmong|Hmoob; hu|Hungarian|magyar; is|Icelandic|íslenska; ig|Igbo;
ilo|Ilocano|Ilokano; id|Indonesian|Bahasa Indonesia; ga|Irish|Gaeilge; it|Italian|italiano; ja|Japanese|日本語;
jv|Javanese|Basa Jawa; kn|Kannada|ಕನ್ನಡ; kk|Kazakh|қазақ тілі; km|Khmer|ខ្មែរ; rw|Kinyarwanda|Ikinyarwanda;
gom|Konkani|कोंकणी; ko|Korean|한국어; kri|Krio; ku|Kurdish|kurdî; ckb|Kurdish (Sorani)|کوردی; ky|Kyrgyz|кыргызча;
lo|Lao|ລາວ; la|Latin|Latina; lv|Latvian|latviešu; ln|Lingala|lingála; lt|Lithuanian|lietuvių; lg|Luganda;
lb|Luxembourgish|Lëtzebuergesch; mk|Macedonian|македонски; mai|Maithili|मैथिली; mg|Malagasy;
ms|Malay|Bahasa Melayu; ml|Malayalam|മലയാളം; mt|Maltese|Malti; mi|Maori|Māori; mr|Marathi|मराठी;
mni-Mtei|Meiteilon (Manipuri)|ꯃꯤꯇꯩꯂꯣꯟ; lus|Mizo|Mizo ṭawng; mn|Mongolian|монгол; my|Myanmar (Burmese)|မြန်မာ;
ne|Nepali|नेपाली; no|Norwegian|norsk; ny|Nyanja (Chichewa)|Chichewa; or|Odia (Oriya)|ଓଡ଼ିଆ;
om|Oromo|Afaan Oromoo; ps|Pashto|پښتو; fa|Persian|فارسی; pl|Polish|polski;
pt|Portuguese (Portugal, Brazil)|português; pa|Punjabi|ਪੰਜਾਬੀ; qu|Quechua|Runasimi; ro|Romanian|română;
ru|Russian|русский; sm|Samoan|Gagana Samoa; sa|Sanskrit|संस्कृतम्; gd|Scots Gaelic|Gàidhlig; nso|Sepedi;
sr|Serbian|српски; st|Sesotho; sn|Shona|chiShona; sd|Sindhi|سنڌي; si|Sinhala (Sinhalese)|සිංහල;
sk|Slovak|slovenčina; sl|Slovenian|slovenščina; so|Somali|Soomaali; es|Spanish|español; su|Sundanese|Basa Sunda;
sw|Swahili|Kiswahili; sv|Swedish|svenska; tl|Tagalog (Filipino)|Tagalog; tg|Tajik|тоҷикӣ; ta|Tamil|தமிழ்;
tt|Tatar|татар; te|Telugu|తెలుగు; th|Thai|ไทย; ti|Tigrinya|ትግርኛ; ts|Tsonga|Xitsonga; tr|Turkish|Türkçe;
tk|Turkmen|türkmen dili; ak|Twi (Akan)|Twi; uk|Ukrainian|українська; ur|Urdu|اردو; ug|Uyghur|ئۇيغۇرچە;
uz|Uzbek|o‘zbek; vi|Vietnamese|Tiếng Việt; cy|Welsh|Cymraeg; xh|Xhosa|isiXhosa; yi|Yiddish|ייִדיש;
yo|Yoruba|Èdè Yorùbá; zu|Zulu|isiZulu
`;

/**
 * The last row must stay without a semicolon: one more would add an entry with an empty code and
 * an undefined name. Names can't contain `;` or `|`.
 */
export const allLanguages: readonly Language[] = rows.split(';').map((row) => {
  // Trimming removes the blanks and line breaks around a row, which would otherwise become part of
  // its code or last name. The default applies only to a missing field: `af|Afrikaans` gets the
  // origin `Afrikaans`, and `sq|Albanian|shqip` gets `shqip`, but a row that ends in a bar would
  // get an empty one.
  const [code, name, origin = name] = row.trim().split('|');
  return { code, name, origin };
});
