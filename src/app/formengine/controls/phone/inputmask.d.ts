declare module 'inputmask' {
  const Inputmask: {
    /** With `jitMasking` the text ends where the value does. */
    format(value: string, options: { mask: string; jitMasking?: boolean }): string;
  };
  export default Inputmask;
}
