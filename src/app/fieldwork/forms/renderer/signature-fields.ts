import { Components } from '@formio/js/form';
import { holdChanges } from './pending-changes';

/** The parts of the renderer's signature field that are used here. */
interface SignatureField {
  component: Record<string, unknown>;
  dataValue: string;
  refs: { canvas: HTMLCanvasElement; padBody?: HTMLElement };
  signaturePad?: SignaturePad | null;
  setValue(value: string, flags: object): void;
  /** Gives the pad the width of its place, and empties it for that if it had another. */
  checkSize(): void;
}
interface SignaturePad {
  addEventListener(type: string, listener: () => void): void;
  fromDataURL(picture: string, options: object): Promise<void>;
  toData(): object[];
  fromData(strokes: object[], options: object): void;
  toDataURL(): string;
}

/** Makes the renderer's signature field keep every stroke. */
export function prepareSignatures(): void {
  const signature = Components.components.signature.prototype;
  const { attach, detach } = signature;
  // The signature pad adds the pen's two widths. By default these are strings, whose sum hides the beginning of each stroke
  // and every dot.
  signature.attach = function (this: SignatureField, target: HTMLElement) {
    const { component: pen } = this;
    for (const width of ['minWidth', 'maxWidth']) pen[width] = Number(pen[width]) || undefined;
    const attached = attach.call(this, target);
    // a change of the form may draw the field anew, and the pen would go on over a pad that is gone
    this.signaturePad?.addEventListener('beginStroke', holdChanges);
    // the renderer does it a moment later, when the user may be drawing again
    if (this.refs.padBody?.offsetWidth) this.checkSize();
    return attached;
  };
  // A signature polls its width every 20 ms until it has one, for ever if the form was closed before it was visible.
  signature.detach = function (this: SignatureField) {
    detach.call(this);
    Object.assign(this, { refs: { padBody: { offsetWidth: 1 } }, currentWidth: 1 });
  };
  // The earlier strokes return as a picture, which takes a moment, and would cover what is drawn meanwhile.
  signature.setDataToSigaturePad = function (this: SignatureField) {
    const { signaturePad: pad, refs, dataValue } = this;
    const { width, height } = refs.canvas;
    void pad?.fromDataURL(dataValue, { ratio: 1, width, height }).then(() => {
      const strokes = pad.toData();
      if (!strokes.length || pad !== this.signaturePad) return;
      pad.fromData(strokes, { clear: false });
      this.setValue(pad.toDataURL(), { modified: true });
    });
  };
}
