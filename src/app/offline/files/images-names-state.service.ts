// Part of the app's interface, not used by its screens.

import { Service } from '@angular/core';
import { BehaviorSubject } from 'rxjs';
import { createNamesArrFromImages, imagesAreEqual, NamedImage } from './image-names';

/** Keeps the names of the images of photo pickers, by the pickers' backup keys. */
@Service()
export class ImagesNamesStateService {
  private readonly appImagesNamesState = new Map<string, string[]>();

  /** Whether photo pickers may show their images: they always may. */
  readonly imagesAreReadyToShow$ = new BehaviorSubject(true);

  initServiceInstance(key: string | undefined, images: NamedImage[]): void {
    if (key) this.appImagesNamesState.set(key, createNamesArrFromImages(images));
  }

  /** Forgets the names of the images of one picker, or of all. */
  resetAppImagesState(key?: string): void {
    if (key) this.appImagesNamesState.delete(key);
    else this.appImagesNamesState.clear();
  }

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
