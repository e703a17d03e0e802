import type { Map as LibraryMap, Offset, Popup } from 'maplibre-gl';
import type { MapLibrary } from './library';
import type { Placed } from './markers';

/** The bubble above a tapped marker, with its title and snippet as plain text. */
export class InfoWindow {
  private readonly popup: Popup;
  /** Marker to which the open bubble belongs. */
  owner?: Placed;

  constructor(
    library: MapLibrary,
    private readonly map: LibraryMap,
  ) {
    this.popup = new library.Popup({
      closeButton: false,
      closeOnClick: false,
      focusAfterOpen: false,
    });
  }

  /** Shows the bubble of a marker. Closes it when there is no marker, or the marker has no text. */
  show(placed?: Placed): void {
    const { title, snippet } = placed?.marker ?? {};
    this.owner = title || snippet ? placed : undefined;
    if (!this.owner) return void this.popup.remove();

    const content = document.createElement('div');
    content.role = 'status';
    for (const [tag, text] of Object.entries({ strong: title, span: snippet })) {
      if (text) content.append(Object.assign(document.createElement(tag), { textContent: text }));
    }
    this.popup
      .setLngLat(this.owner.position)
      .setOffset(offsetsAround(this.owner))
      .setDOMContent(content);
    if (!this.popup.isOpen()) this.popup.addTo(this.map);
  }
}

/**
 * Offsets of the bubble from the marker's position. At the edge of the map the library puts it beside or below the
 * picture; each of its anchors then meets the picture's edge.
 */
function offsetsAround({ look }: Placed): Offset {
  if (!look) return 0;
  const [left, top] = [-look.anchor.x, -look.anchor.y];
  const [right, bottom] = [left + look.picture.width, top + look.picture.height];
  const [x, y] = [(left + right) / 2, (top + bottom) / 2];
  return {
    center: [x, y],
    bottom: [x, top],
    top: [x, bottom],
    left: [right, y],
    right: [left, y],
    'bottom-left': [left, top],
    'bottom-right': [right, top],
    'top-left': [left, bottom],
    'top-right': [right, bottom],
  };
}
