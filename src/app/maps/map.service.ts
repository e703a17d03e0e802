import { computed, inject, Service, signal } from '@angular/core';
import { formatDate, readDate } from '../core/dates';
import { ConfigService } from '../company/config.service';
import { nightStyle, type StyleRule } from './night-style';
import { measureText } from './pins/pin-canvas';
import * as ids from './pins/pin-ids';
import * as pictures from './pins/pin-pictures';
import { toPng } from './pins/to-png';
import type { NativeMap } from './view/native-map';
import type { GroundOverlay } from './view/view.model';

const PIN_BUILDERS = [
  'leadPin',
  'taskPin',
  'woPin',
  'agenda_pin',
  'user_pin',
  'treeInventory_pin',
  'staticObject',
] as const;

/** Pictures and icon ids of all pins, and the state that a map shares with the screens around it. */
@Service()
export class MapService {
  private readonly config = inject(ConfigService);

  // ── the open maps ──

  /** The open maps by their elements, in the order in which they were opened: a dialog's map follows the page's. */
  private readonly open = signal<ReadonlyMap<HTMLElement, NativeMap | undefined>>(new Map());

  /** The map that is on top. When a dialog's map closes, this is the page's map again. */
  readonly map = computed(() => [...this.open().values()].filter(Boolean).at(-1));
  readonly mapIsActive = computed(() => !!this.map());

  /** Registers the element in which a map is about to be created. */
  setMapContainerRef(element: HTMLElement): void {
    this.setMap(element, this.open().get(element));
  }

  setMap(element: HTMLElement, map: NativeMap | undefined): void {
    this.open.update((open) => new Map(open).set(element, map));
  }

  removeMap(element: HTMLElement): void {
    this.open.update((open) => new Map([...open].filter(([other]) => other !== element)));
  }

  // ── day and night ──

  /**
   * Whether the page is in dark mode. It reads the page's class, because the stored mode is written only after the
   * switch has been announced.
   */
  async isDarkModeEnabled(): Promise<boolean> {
    return document.documentElement.classList.contains('dark');
  }

  async getMapStyles(): Promise<readonly StyleRule[] | undefined> {
    return (await this.isDarkModeEnabled()) ? this.getDarkModeStyles() : this.getDefaultStyles();
  }

  getDarkModeStyles(): readonly StyleRule[] {
    return nightStyle;
  }

  /** Style rules of the map in light mode, which needs none. */
  getDefaultStyles(): undefined {
    return undefined;
  }

  // ── the agenda ──

  private readonly eventIndex = signal<number | null>(null, { equal: () => false });
  /**
   * Index of the agenda event whose marker was tapped last; NaN after a new start. A second tap on the same marker
   * notifies too.
   */
  readonly currentEventIndex = this.eventIndex.asReadonly();

  changeEventIndex(index: number): void {
    this.eventIndex.set(index);
  }

  // ── pictures: PNG data URLs, drawn at each call, so callers cache them ──

  readonly leadPin = pictures.leadPin;
  readonly woPin: (label: string, crews?: string) => string = pictures.woPin;
  readonly agenda_pin = pictures.agendaPin;
  readonly treeInventory_pin = pictures.treePin;
  readonly staticObject = pictures.staticObjectPin;
  readonly generateBase64PngIcon = pictures.ownLocationDot;

  /** A task's pin shows the month and the day of its start as the company writes them. */
  taskPin(colour: string | null | undefined, assigned: unknown, start?: string | null): string {
    const day = isNaN(+readDate(start)) ? '' : String(formatDate(this.config, start, 'dayMonth'));
    return pictures.taskPin(colour, assigned, day);
  }

  user_pin(user: ids.PinUser, _unused?: unknown, width?: number, height?: number): string {
    return pictures.userPin(user, width, height);
  }

  /** Draws a pin by the name of the method that a marker gives; undefined when there is no such method. */
  pinPicture(name: string, params: readonly unknown[] = []): string | undefined {
    const builder = PIN_BUILDERS.find((known) => known === name);
    return builder && (this[builder] as (...params: unknown[]) => string)(...params);
  }

  // ── pictures that never change, drawn at their first use ──

  private readonly fixed: { office?: string; home?: string; plain?: string } = {};

  get office(): string {
    return (this.fixed.office ??= pictures.officePin());
  }

  get home(): string {
    return (this.fixed.home ??= pictures.homePin());
  }

  /** Picture for a marker without one: 30 by 38 pixels, with its tip at 15, 38. */
  get defaultPin(): string {
    return (this.fixed.plain ??= pictures.plainPin());
  }

  // ── icon ids ──

  readonly treeInventory_pin_id = ids.treePinId;

  wo_pin_id(workorder: ids.PinWorkorder): string {
    return ids.workorderPinId(this.config.currency(), workorder);
  }

  // Part of the service's interface, not used by the app's screens.

  readonly mapIsNotInitialize = computed(() => !this.open().size);
  readonly mapContainerRef = computed(() => [...this.open().keys()].at(-1));

  getMapContainerRef(): HTMLElement | undefined {
    return this.mapContainerRef();
  }

  async addGroundOverlay(overlay: GroundOverlay): Promise<void> {
    const map = this.map();
    if (!map) throw new Error('There is no map for the ground overlay');
    return map.addGroundOverlay(overlay);
  }

  readonly svgToPng = toPng;

  _measureTextWidth(text: string, font = 'bold 60px Figtree, sans-serif'): number {
    return measureText(text, font);
  }

  readonly lead_pin_id = ids.leadPinId;
  readonly task_pin_id = ids.taskPinId;
  readonly agenda_pin_id = ids.agendaPinId;
  readonly user_pin_id = ids.userPinId;
}
