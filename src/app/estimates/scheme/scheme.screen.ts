import {
  afterNextRender,
  Component,
  computed,
  DestroyRef,
  inject,
  linkedSignal,
  signal,
  viewChild,
  ViewEncapsulation,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { READING_TIME } from '../../core/alert/alert.model';
import { AlertService } from '../../core/alert/alert.service';
import { CrashlyticsService } from '../../core/crashlytics.service';
import { newFileKey } from '../../core/files';
import type { MediaFile } from '../../core/media-file';
import { IconComponent } from '../../core/ui/icon.component';
import { FrameService } from '../../core/frame.service';
import { MapComponent } from '../../maps/map/map.component';
import { SeenPictureDirective } from '../../media/gallery/seen-picture.directive';
import { SwipeDirectivesService } from '../../media/swipe/swipe-directives.service';
import type { PictureKeeper } from '../../offline/files/editor-options';
import { FileService } from '../../offline/files/file.service';
import { ConfigService } from '../../company/config.service';
import { fullAddress } from '../../company/models/server-image';
import { UxService } from '../../company/ux.service';
import { EditorNavigation } from '../editor-navigation.service';
import { EstimateService } from '../estimate.service';
import type { SchemeState } from '../working-estimate.model';
import { EstimateScheme } from './estimate-scheme.service';
import { SchemeMapService } from './scheme-map.service';
import { deserializeOrInitElements } from './scheme-state';

/** Milliseconds that the map may take to load on a slow line: without it, the picture would be of no use. */
const LOADING_TIME = 20_000;

/**
 * The property scheme of the estimate that is being edited: a picture of the map with what the user draws on it. The
 * estimate's editor opens this screen, and gets the user back once they have drawn.
 */
@Component({
  selector: 'app-scheme',
  imports: [IconComponent, MapComponent, SeenPictureDirective, TranslatePipe],
  templateUrl: './scheme.screen.html',
  styleUrl: './scheme.screen.css',
  encapsulation: ViewEncapsulation.None,
})
export class SchemeComponent {
  private readonly alert = inject(AlertService);
  private readonly crashes = inject(CrashlyticsService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly editor = inject(EditorNavigation);
  private readonly estimates = inject(EstimateService);
  private readonly files = inject(FileService);
  private readonly schemes = inject(EstimateScheme);
  private readonly translate = inject(TranslateService);
  private readonly ux = inject(UxService);
  protected readonly config = inject(ConfigService);

  protected readonly map = inject(SchemeMapService);
  private readonly wmap = viewChild(MapComponent);
  private readonly scheme = this.estimates.live((estimate) => estimate?.scheme ?? {});
  protected readonly schemeImg = computed(() => {
    const { dataUrl, result } = this.scheme();
    return dataUrl || fullAddress(result, this.config.url());
  });
  /** Whether the scheme's picture couldn't be loaded. Another picture or a change of the network resets it. */
  protected readonly isMissing = linkedSignal({
    source: () => [this.schemeImg(), this.config.online()],
    computation: () => false,
  });
  /** The action that the user waits for. */
  protected readonly running = signal<'screen' | 'edit' | 'delete' | undefined>(undefined);
  protected readonly canDelete = computed(
    () => this.config.online() && !this.estimates.schemeIsStoring(),
  );
  protected readonly canTake = computed(() => this.canDelete() && this.wmap()?.mapIsReady());
  protected readonly canEdit = computed(
    () =>
      (this.config.online() || this.scheme().original?.startsWith('data:')) &&
      !this.estimates.schemeIsStoring(),
  );

  constructor() {
    const { pageTitle } = inject(FrameService);
    this.translate
      .stream('e.projectScheme')
      .pipe(takeUntilDestroyed())
      .subscribe((title) => pageTitle.set(title));
    const swipes = inject(SwipeDirectivesService);
    const fillScreen = (isFilled: boolean) => {
      this.ux.hideFooter.set(isFilled);
      swipes.toggleGlobalSwipe(!isFilled);
    };
    fillScreen(true);
    this.destroyRef.onDestroy(() => fillScreen(false));

    this.map.setCameraConfig();
    afterNextRender(() => {
      if (!this.editor.hasOwnEstimate()) void this.editor.returnToEditor();
      else void this.goOn();
    });
  }

  protected getMapScreenshot(): Promise<void> {
    return this.run('screen', async () => {
      const original = await this.takeSnapshot();
      if (original) await this.draw({ original, seen: this.scheme().seen ?? '' });
    });
  }

  protected openImageEditor(): Promise<void> {
    return this.run('edit', async () => {
      const scheme = await this.schemes.downLoadScheme(this.estimates.estimate()!);
      if (scheme === 'web') await this.removeAfter('a.projectSchemeCreatedOnWeb');
      else if (scheme) await this.draw(scheme);
    });
  }

  protected hidePreview(): Promise<void> {
    return this.run('delete', () => this.removeAfter('a.projectSchemeWillBeDeleted'));
  }

  protected backToEstimateEditor(): void {
    this.ux.historyBack();
  }

  /** Opens what the user was drawing when the app ended, or else a drawing that the server doesn't have yet. */
  private async goOn(): Promise<void> {
    const left = await this.schemes.findUnsaved(this.estimates.estimate()!);
    if (this.running()) return; // the user has pressed a button meanwhile
    if (left) {
      this.alert.info({ text: this.translate.instant('x.inputIsBack'), unique: 'inputIsBack' });
      await this.draw(left, true);
    } else if (this.estimates.showRestore()) await this.draw(this.scheme());
  }

  private async run(what: 'screen' | 'edit' | 'delete', work: () => Promise<void>): Promise<void> {
    if (this.running()) return;
    this.running.set(what);
    try {
      await work();
    } finally {
      this.running.set(undefined);
    }
  }

  private async removeAfter(question: string): Promise<void> {
    this.alert.destroy();
    const yes = { class: '_danger' };
    const estimate = this.estimates.estimate()!;
    if (await this.alert.confirm(this.translate.instant(question), yes, undefined, READING_TIME)) {
      await this.schemes.remove(estimate);
    }
  }

  /** Takes a picture of the map, as a data URL; undefined when it failed, which the user is told. */
  private async takeSnapshot(): Promise<string | undefined> {
    // a picture of the map takes much memory, so a crash that follows should tell of it
    const { crashes } = this;
    const button = crashes.getButtonPressedKeyWithName('map_screenshot');
    crashes.setCrushReport.next({
      customKeyOptions: crashes.createCustomKeyOptions(button, true),
      crashLogOptions: crashes.createLogOptions('scheme component getMapScreenshot'),
    });
    try {
      const { snapshot } = await this.wmap()!.takeSnapshot('jpeg', 90, LOADING_TIME);
      crashes.setCrushReport.next({
        customKeyOptions: crashes.createCustomKeyOptions(
          crashes.crashCustomKeys.dataLength,
          snapshot.length,
        ),
      });
      return snapshot;
    } catch (error) {
      console.error(error);
      this.alert.destroy();
      this.alert.error(this.translate.instant('a.schemeCaptureError'));
      return undefined;
    }
  }

  /** Opens the picture editor. When it is left without saving, everything stays as it was. */
  private async draw(scheme: SchemeState, isRestored = false): Promise<void> {
    const estimate = this.estimates.estimate();
    if (this.destroyRef.destroyed || !estimate) return;
    const picture: MediaFile = {
      uuid: newFileKey(),
      name: this.translate.instant('e.projectScheme'),
      fileName: 'scheme.jpeg',
      ext: 'jpeg',
      type: 'image/jpeg',
      show_client: true,
      url: scheme.original,
      objects: deserializeOrInitElements(scheme.elements),
    };
    const keeper: PictureKeeper = {
      isRestored,
      // one that can't be loaded leaves the editor
      keep: ([drawing]: (MediaFile | undefined)[]) => {
        const elements = drawing?.objects;
        if (elements)
          this.schemes.keepUnsaved(estimate, { ...scheme, elements, result: '', dataUrl: '' });
      },
      giveUp: () => void this.schemes.dropUnsaved(estimate),
    };
    let drawn: MediaFile | undefined;
    const onUpload = ([edited]: MediaFile[]) => (drawn = edited);
    await this.files.openCropper([picture], false, onUpload, undefined, false, undefined, keeper);
    const drawnFor = this.estimates.estimate();
    if (!drawn || !drawnFor) return;
    const { objects: elements, editedUrl: result } = drawn;
    void this.schemes.keep(drawnFor, { ...scheme, elements, result, dataUrl: '' });
    this.backToEstimateEditor();
  }
}
