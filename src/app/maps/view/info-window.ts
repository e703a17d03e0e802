import type { Map as LibraryMap, Popup } from 'maplibre-gl';
import type { MapLibrary } from './library';
import type { Placed } from './markers';

/** The bubble above a tapped marker, with its title and snippet as plain text. */
export class InfoWindow {
  private readonly popup: Popup;
  /** The marker that it stands over. */
  owner?: Placed;

  constructor(
    library: MapLibrary,
    private readonly map: LibraryMap,
  ) {
    this.popup = new library.Popup({
      anchor: 'bottom',
      closeButton: false,
      closeOnClick: false,
      focusAfterOpen: false,
    });
  }

  /** Closes it when there is no marker, or the marker has no text. */
  show(placed?: Placed): void {
    const { title, snippet } = placed?.marker ?? {};
    this.owner = title || snippet ? placed : undefined;
    if (!this.owner) return void this.popup.remove();

    const content = document.createElement('div');
    content.role = 'status';
    for (const [tag, text] of Object.entries({ strong: title, span: snippet })) {
      if (text) content.append(Object.assign(document.createElement(tag), { textContent: text }));
    }
    const { position, look } = this.owner;
    const { x = 0, y = 0 } = look?.anchor ?? {};
    this.popup
      .setLngLat(position)
      .setOffset([(look?.picture.width ?? 0) / 2 - x, -y])
      .setDOMContent(content);
    if (!this.popup.isOpen()) this.popup.addTo(this.map);
  }
}
