declare module 'inputmask' {
  export interface Masked {
    isComplete(): boolean;
    remove(): void;
  }

  const Inputmask: {
    new (options: object): { mask(element: HTMLInputElement): Masked | undefined };
    /** Formats a value by a mask. With `jitMasking` the result ends with the value's last character. */
    format(value: string, options: object): string;
    isValid(text: string, options: object): boolean;
  };
  export default Inputmask;
}
