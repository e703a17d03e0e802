import { Component, computed, input, linkedSignal } from '@angular/core';
import { readsWhite } from './colour';

/** A person's avatar: initials on their own colour until the photo has loaded. */
@Component({
  selector: 'ava',
  host: {
    class: 'ava',
    '[class._white]': 'white()',
    '[style.--tone]': 'avaBackground() || null',
    '[style.color]': "avaBackground() ? null : 'var(--text)'",
  },
  template: `@if (!loaded()) {
      <span>{{ avaShortName() }}</span>
    }
    @if (avaImageUrl() && !failed()) {
      <img
        alt="Avatar"
        [src]="avaImageUrl()"
        [style.opacity]="loaded() ? null : 0"
        (load)="loaded.set(true)"
        (error)="fail()"
      />
    }
    @if (avaShowOnline()) {
      <i [class._ok]="avaOnline()"></i>
    }`,
})
export class AvatarComponent {
  readonly avaImageUrl = input('');
  readonly avaShortName = input('');
  readonly avaBackground = input('');
  readonly avaShowOnline = input(false);
  readonly avaOnline = input(false);

  protected readonly white = computed(() => readsWhite(this.avaBackground()));
  /** Whether the photo couldn't be loaded; reset when its address changes. */
  protected readonly failed = linkedSignal({
    source: this.avaImageUrl,
    computation: () => false,
  });
  /** Whether a photo is shown. The previous one stays until the next one has loaded. */
  protected readonly loaded = linkedSignal<string, boolean>({
    source: this.avaImageUrl,
    computation: (address, before) => !!address && !!before?.value,
  });

  protected fail(): void {
    this.loaded.set(false);
    this.failed.set(true);
  }
}
