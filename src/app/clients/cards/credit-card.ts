import type { Card } from '../../../../server/clients/records';
import type { Raw } from '../../company/models/raw';

/** A payment card that the company's server keeps for a client. The app never has its whole number. */
export interface CreditCard {
  _id: number;
  /** The card's brand in lower case, such as "visa". */
  type: string;
  expiryMonth: string;
  expiryYear: string;
  /** The name on the card. */
  name: string;
  /** The masked card number, with its last digits. */
  number: string;
  isDebit: boolean;
}

export function getFormattedCard(raw: Raw<Card>): CreditCard {
  return {
    _id: Number(raw.card_id),
    type: raw.card_type ?? '',
    expiryMonth: raw.expiry_month ?? '',
    expiryYear: raw.expiry_year ?? '',
    name: raw.name ?? '',
    number: maskedNumber(raw.number ?? ''),
    isDebit: raw.card_species === 'DEBIT',
  };
}

/** Masks a card number: the server sends only the last digits, some behind "x", or a number that is masked already. */
function maskedNumber(number: string): string {
  if (number.length > 8) return number;
  return `XXXX XXXX XXXX ${number.toLowerCase().replaceAll('x', '').padStart(4, 'X')}`;
}
