declare module 'inputmask' {
  export interface Masked {
    isComplete(): boolean;
    remove(): void;
  }

  const Inputmask: {
    new (options: object): { mask(element: HTMLInputElement): Masked | undefined };
    /** With `jitMasking` the text ends where the value does. */
    format(value: string, options: object): string;
    isValid(text: string, options: object): boolean;
  };
  export default Inputmask;
}
