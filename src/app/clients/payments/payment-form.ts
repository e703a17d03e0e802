import type { FormComponentSpec } from '../../formengine/form.model';
import { settings } from '../../formengine/reactive';
import type { ConfigService } from '../../company/config.service';
import type { CreditCard } from '../cards/credit-card';
import { hasCardFee, hasReceipt, isByBank, isByCard, type PaymentEntry } from './payment';

/** What a dialog adds to the fields of a payment: callbacks, and the choice of projects. */
export interface PaymentHooks {
  addCard?(): void;
  onMethod?(): void;
  onAmount?(amount: number | null): void;
  /** The field for what the payment is for, where the user chooses that. */
  projects?: FormComponentSpec;
}

/** What the form is made of. Its functions are called again when a signal in them changes. */
interface PaymentParts extends PaymentHooks {
  entry: PaymentEntry;
  config: ConfigService;
  cards(): CreditCard[];
  text(key: string): string;
}

/** The fields of a payment. Their `required` is only a mark: `isComplete` decides whether the payment can be sent. */
export function paymentForm(parts: PaymentParts): FormComponentSpec[] {
  const { entry, config, text } = parts;
  const label = (key: string) => ({ Label: () => text(key) });
  const choice = (key: string) => ({ ...label(key), Placeholder: () => text('c.notSelected') });
  const isCardHidden = () => !isByCard(entry, config);
  const isBankHidden = () => !isByBank(entry);
  const bankText = (key: keyof PaymentEntry, name: string): FormComponentSpec => ({
    name: 'Text',
    key,
    required: true,
    // the device isn't the place for somebody's bank account
    store: false,
    hidden: isBankHidden,
    fields: settings({}, { ...label(name), Placeholder: () => text(name) }),
  });

  return [
    {
      name: 'Select',
      key: 'paymentMethod',
      fields: settings(
        { required: true, onChange: () => parts.onMethod?.() },
        { ...choice('md.paymentMethod'), items: () => methodsOf(config.paymentMethods()) },
      ),
    },
    {
      name: 'Select',
      key: 'cardId',
      hidden: isCardHidden,
      fields: settings(
        { required: true, name: 'number', value: '_id' },
        { ...choice('md.creditCard'), items: parts.cards },
      ),
    },
    {
      name: 'Button',
      key: 'addCreditCardBtn',
      hidden: () => isCardHidden() || !parts.addCard,
      fields: settings(
        { InnerClass: '_light', defaultButton: true, onClick: parts.addCard },
        label('e.addCreditCard'),
      ),
    },
    {
      class: 'form-row',
      hidden: isBankHidden,
      components: [
        bankText('bankName', 'cl.bankName'),
        bankText('routingNumber', 'cl.routingNumber'),
        bankText('accountNumber', 'cl.accountNumber'),
        {
          name: 'Select',
          key: 'accountType',
          fields: settings(
            { required: true, value: 'value' },
            { ...choice('cl.accountType'), items: config.ACH_AccountTypes },
          ),
        },
      ],
    },
    bankText('accountName', 'cl.accountHolderName'),
    {
      name: 'Currency',
      key: 'amount',
      fields: settings({ required: true, onChange: parts.onAmount }, label('md.amount')),
    },
    {
      name: 'Fee',
      hidden: () => !hasCardFee(entry, config, chosen(parts)),
    },
    {
      name: 'Select',
      key: 'paymentAccountId',
      hidden: () => !config.accounts().length,
      fields: settings(
        { required: true, name: 'text', clearable: true },
        { ...choice('md.paymentAccount'), items: config.accounts },
      ),
    },
    ...(parts.projects ? [parts.projects] : []),
    {
      name: 'Currency',
      key: 'tips',
      hidden: () => !config.allowTips(),
      fields: settings({}, label('c.tips')),
    },
    {
      name: 'TextArea',
      key: 'note',
      fields: settings(
        { MaxLength: 255 },
        { ...label('c.note'), Placeholder: () => text('c.typeHere') },
      ),
    },
    {
      name: 'Photos',
      key: 'file',
      hidden: () => !hasReceipt(entry, config),
      fields: settings({
        upload: false,
        addInput: true,
        multiple: false,
        hostComponent: 'payment',
      }),
    },
  ];
}

const chosen = ({ entry, cards }: PaymentParts) => cards().find(({ _id }) => _id === entry.cardId);

/** The payment methods as choices, in the order of their numbers. */
const methodsOf = (methods: Record<string, string>) =>
  Object.entries(methods).map(([id, name]) => ({ id: Number(id), name }));
