/** Whether white text reads better than ink on a colour such as "#8e44ad". */
export function readsWhite(colour: string): boolean {
  const hex = /^#([\da-f]{3}|[\da-f]{6})$/i.exec(colour.trim())?.[1];
  if (!hex) return false;
  const wide = hex.length === 6 ? hex : hex.replace(/./g, '$&$&');
  const [red, green, blue] = [0, 2, 4].map((start) => {
    const part = parseInt(wide.slice(start, start + 2), 16) / 255;
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
  });
  // at this luminance white and black stand out equally, by 4.58 to 1
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue < 0.179;
}
