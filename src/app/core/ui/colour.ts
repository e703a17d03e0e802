/** The red, green and blue of a colour such as "#8e44ad" or "#fff", from 0 to 255. */
export function channelsOf(colour: string): number[] | undefined {
  const hex = /^#([\da-f]{3}|[\da-f]{6})$/i.exec(colour.trim())?.[1];
  if (!hex) return undefined;
  const wide = hex.length === 6 ? hex : hex.replace(/./g, '$&$&');
  return [0, 2, 4].map((start) => parseInt(wide.slice(start, start + 2), 16));
}

/** Relative luminance of a colour, from 0 for black to 1 for white. */
export function luminanceOf(channels: number[]): number {
  const [red, green, blue] = channels.map((channel) => {
    const part = channel / 255;
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

/** Whether white text is more readable than dark text on a colour such as "#8e44ad". */
export function readsWhite(colour: string): boolean {
  const channels = channelsOf(colour);
  // at this luminance white and black stand out equally, by 4.58 to 1
  return !!channels && luminanceOf(channels) < 0.179;
}
