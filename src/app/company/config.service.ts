import { inject, Service, signal } from '@angular/core';
import { Router } from '@angular/router';
import { FrameService } from '../core/frame.service';
import { injectLazy } from '../core/inject-lazy';
import { LanguageService } from '../core/language/language.service';
import { platformName } from '../core/platform/platform';
import { convertAddress } from '../core/text';
import { ConfigurationLoading } from './configuration-loading.service';

interface StreetAddress {
  street: string;
  city?: string;
  state?: string;
  zip?: string;
}

/**
 * The company's settings. The other members lead to services of their own, as nearly every screen has this one at hand;
 * what is new belongs there.
 */
@Service()
export class ConfigService extends ConfigurationLoading {
  private readonly frame = inject(FrameService);
  private readonly language = inject(LanguageService);
  private readonly router = inject(Router);
  // the map's services inject this one
  private readonly geocoding = injectLazy(
    async () => (await import('../maps/geocoding.service')).GeocodingService,
  );

  readonly platform = platformName;
  readonly onboardingPassed = signal(false);

  // ── language ──

  readonly lang = this.language.lang;
  readonly set = this.language.set.bind(this.language);

  // ── frame ──

  readonly contactPhone = this.frame.contactPhone.bind(this.frame);
  readonly contactEmail = this.frame.contactEmail.bind(this.frame);
  readonly contactLink = this.frame.contactLink.bind(this.frame);
  readonly contactAddress = this.frame.contactAddress.bind(this.frame);
  readonly openMenu = this.frame.openMenu.bind(this.frame);
  readonly modalSpinner = this.frame.modalSpinner;
  readonly selectLoadMore = this.frame.selectLoadMore;
  readonly addSpinner = this.frame.addSpinner.bind(this.frame);

  // ── places and documents ──

  /** Finds the position of an address; 0, 0 when it is unknown. With `isExact`, only the position of a house counts. */
  geocodeAddress({ street, city, state, zip }: StreetAddress, isExact = false) {
    const text = convertAddress(street, city, state, zip);
    return this.geocoding().then(
      (geocoding) => geocoding.getPosition(text, isExact),
      () => ({ lat: 0, lng: 0 }), // not to be fetched without network
    );
  }

  /** Opens the PDF of an estimate. */
  async showPdf(estimate: { leadId: number; clientId: number }, isEstimate = true): Promise<void> {
    const { estimatePdf } = await import('./estimate-pdf');
    const url = estimatePdf(this.url(), estimate, isEstimate);
    await this.router.navigate(['/pdf'], { queryParams: { url } });
  }

  // Part of the service's interface, not used by the app's screens.

  readonly languages = this.language.languages;
  readonly contact = this.frame.contact;
  readonly menu = this.frame.menu;
  readonly showSpinner = this.frame.showSpinner;
  readonly resetSpins = this.frame.resetSpins.bind(this.frame);

  spinnerOn(): void {
    this.frame.spinner.set(true);
  }

  spinnerOff(): void {
    this.frame.spinner.set(false);
  }
}
