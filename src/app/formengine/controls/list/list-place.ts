/** The last list of each screen. */
const places = new Map<string, { list: string }>();

/**
 * The object by which a screen's `wlist` remembers its scroll position until the user steps back to it. `list` names what the
 * rows are, such as the searched text: another one begins at its top.
 */
export function listPlace(screen: string, ...list: unknown[]): object {
  const name = list.join();
  const known = places.get(screen);
  if (known?.list === name) return known;
  const place = { list: name };
  places.set(screen, place);
  return place;
}
