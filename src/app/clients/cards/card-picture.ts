const PICTURED_CARDS = ['visa', 'mastercard', 'jcb', 'amex', 'discover', 'diners'];

const pathOf = (file: string) => `assets/img/cards/${file}.svg`;

/** The logo of a kind of payment card, or a plain card. */
export const cardPicture = (type: string) =>
  pathOf(PICTURED_CARDS.includes(type) ? type : 'nocard');

export const cardPictures = [...PICTURED_CARDS, 'nocard'].map(pathOf);
