import { Service } from '@angular/core';
import { BehaviorSubject } from 'rxjs';
import { createNamesArrFromImages, imagesAreEqual, NamedImage } from './image-names';

/** The names of the images that each photo picker shows, by its backup key. */
@Service()
export class ImagesNamesStateService {
  private readonly appImagesNamesState = new Map<string, string[]>();

  /** Emits whenever the photos of a screen may have changed. */
  readonly imagesAreReadyToShow$ = new BehaviorSubject(true);

  initServiceInstance(key: string | undefined, images: NamedImage[]): void {
    if (key) this.appImagesNamesState.set(key, createNamesArrFromImages(images));
  }

  /** Forgets the names of the images of one picker, or of all. */
  resetAppImagesState(key?: string): void {
    if (key) this.appImagesNamesState.delete(key);
    else this.appImagesNamesState.clear();
  }

  // Part of the service's interface, not used by the app's screens.

  readonly imagesAreEqual = imagesAreEqual;

  getImgNamesBranch(key: string): string[] | undefined {
    return this.appImagesNamesState.get(key);
  }

  changeImagesMapKey(from: string, to: string): void {
    const names = this.appImagesNamesState.get(from);
    if (!names || !to) return;
    this.appImagesNamesState.delete(from);
    this.appImagesNamesState.set(to, names);
  }
}
