import {
  Component,
  computed,
  DestroyRef,
  inject,
  input,
  OnInit,
  signal,
  ViewEncapsulation,
} from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import type { TreeProject } from '../../../../server/treeinventory/records';
import { AlertService } from '../../core/alert/alert.service';
import { injectIsWanted } from '../../core/modal/open-dialog';
import { DateTz } from '../../core/dates';
import type { MediaFile } from '../../core/media-file';
import { FormComponent } from '../../formengine/form.component';
import type { PreparedForm, Submission } from '../../formengine/form.model';
import { WFormService } from '../../formengine/wform.service';
import { settings } from '../../formengine/reactive';
import { TypedAddresses } from '../../formengine/controls/address/typed-addresses.service';
import type { AddressInfo } from '../../maps/address.model';
import { PictureEditsService } from '../../media/gallery/picture-edits.service';
import { AskService } from '../../offline/ask.service';
import { getFileExt } from '../../offline/files/picked-file';
import { ConfigService } from '../../company/config.service';
import { photosField } from '../tree/tree-form';
import { projectFields } from '../tree-payload';
import { TreeInventoryService } from '../tree-inventory.service';

interface ProjectForm {
  title: string;
  addressInfo: AddressInfo;
  /** The picture to lay over the map, as a list with at most one file. */
  tis_overlay: MediaFile[];
}

/** Initial values of a new tree project, with the client's address. */
export type NewProject = Omit<TreeProject, 'tis_id' | 'tis_overlay_path' | 'points'>;

/**
 * Maximum milliseconds for which the save of an existing project waits for its address's position. It is longer than in
 * other forms: with the old position, which it sends otherwise, the address isn't looked up again on its way.
 */
const LOOKUP_PATIENCE = 7000;

const TITLES = {
  create: 'c.createTreeInventory',
  edit: 's.editTreeInventory',
  copy: 'c.copyTreeInventory',
};

/** Creates or changes a tree project, or copies one with its trees. */
@Component({
  selector: 'tree-project',
  imports: [FormComponent, TranslatePipe],
  templateUrl: './tree-project.dialog.html',
  styleUrl: '../../formengine/record-form.css',
  encapsulation: ViewEncapsulation.None,
})
export class TreeProjectModalComponent implements OnInit {
  private readonly alert = inject(AlertService);
  private readonly ask = inject(AskService);
  private readonly edits = inject(PictureEditsService);
  private readonly forms = inject(WFormService);
  private readonly isWanted = injectIsWanted();
  private readonly service = inject(TreeInventoryService);
  private readonly translate = inject(TranslateService);
  private readonly addresses = inject(TypedAddresses);
  private readonly company = inject(ConfigService);
  private readonly destroyRef = inject(DestroyRef);

  readonly mode = input.required<keyof typeof TITLES>();
  readonly project = input.required<TreeProject | NewProject>();
  /** Called with the id of the saved project, and what the user has entered. */
  readonly onSaved = input.required<(id: number, saved: Partial<TreeProject>) => void>();
  readonly close = input.required<() => void>();
  /** Closes the dialog; if the user has entered something, it asks first. */
  readonly leave = input.required<() => void>();

  protected readonly title = computed(() => TITLES[this.mode()]);
  protected readonly isSaving = signal(false);
  private form!: ProjectForm;
  protected values!: Submission;
  protected config!: PreparedForm;

  ngOnInit(): void {
    const [project, mode] = [this.project(), this.mode()];
    const day = DateTz.getDateInTz(this.company.timezone());
    const text = (key: string) => () => this.translate.instant(key);
    this.form = {
      title: mode === 'copy' ? `${project.tis_name} ${day}` : project.tis_name,
      addressInfo: {
        fullAddress: project.tis_address,
        address: project.tis_address,
        city: project.tis_city,
        state: project.tis_state,
        zip: project.tis_zip,
        country: project.tis_country,
        latitude: project.tis_lat,
        longitude: project.tis_lng,
        additionalInfo: '',
      },
      tis_overlay: [],
    };
    this.values = this.form as unknown as Submission;
    const overlay = 'tis_overlay_path' in project && project.tis_overlay_path.replace(/^\//, '');
    const id = 'tis_id' in project ? project.tis_id : `client ${project.tis_client_id}`;
    this.config = this.forms.getForm(`ti_${mode}`, {
      record: id,
      seen: mode === 'edit' ? project : undefined,
      class: 'record-form',
      components: [
        {
          class: 'modal-scroll',
          components: [
            {
              name: 'Text',
              key: 'title',
              required: true,
              fields: settings({}, { Label: text('c.title'), Placeholder: text('c.typeHere') }),
            },
            {
              name: 'Address',
              key: 'addressInfo',
              required: true,
              fields: settings({ clearable: true }),
            },
            photosField('tis_overlay', {
              multiple: false,
              selected: overlay ? [overlay] : [],
              galleryActions: {
                allowDownload: true,
                allowEditing: true,
                allowDelete: false,
                allowHide: false,
              },
            }),
          ],
        },
      ],
    });
  }

  /** The picture of the project to copy, if the server doesn't have yet what the user has drawn on it. */
  private drawnToCopy(): MediaFile[] {
    const project = this.project();
    if (this.mode() !== 'copy' || !('tis_overlay_path' in project)) return [];
    const path = project.tis_overlay_path.replace(/^\//, '');
    const drawn = this.edits.latest(path);
    const name = path.slice(path.lastIndexOf('/') + 1);
    const file = { uuid: path, name, ext: getFileExt(name), show_client: true };
    return drawn?.isWaiting ? [{ ...file, url: drawn.address }] : [];
  }

  protected async saveProject(): Promise<void> {
    if (this.isSaving()) return;
    this.isSaving.set(true);
    await this.addresses.located(this.mode() === 'edit' ? LOOKUP_PATIENCE : undefined);
    // the user has left without saving
    if (this.destroyRef.destroyed) return;
    this.isSaving.set(false);
    const { title, addressInfo: at, tis_overlay } = this.form;
    if (![title, at?.address, at?.city, at?.state].every((text) => text?.trim())) {
      const text = this.translate.instant('a.fillRequiredFields');
      return this.alert.warning({ text, unique: 'updateti' });
    }
    this.isSaving.set(true);
    this.config.isSubmitted = true;
    const project = this.project();
    const id = 'tis_id' in project ? project.tis_id : undefined;
    const before = this.config.kept?.seen<TreeProject | undefined>();
    const seen = before ? [projectFields(before)] : [];
    // an edited address that isn't found keeps the project's position
    const place =
      at.latitude || !before ? at : { latitude: before.tis_lat, longitude: before.tis_lng };
    const fields = {
      tis_name: title.trim(),
      tis_address: at.address,
      tis_city: at.city,
      tis_state: at.state,
      tis_zip: at.zip,
      tis_country: at.country,
      tis_lat: place.latitude,
      tis_lng: place.longitude,
    };
    const answer = await this.service.saveProject(
      {
        ...fields,
        full_address: at.fullAddress || at.address,
        tis_client_id: project.tis_client_id,
        ...(this.mode() === 'copy' ? { tis_copy_id: id } : { tis_id: id }),
      },
      tis_overlay.length ? tis_overlay : this.drawnToCopy(),
      seen,
      this.isWanted,
    );
    this.isSaving.set(false);
    this.config.clearSubmition();
    if (answer.failure === 'left') return;
    if (answer.failure) return this.ask.tell(answer);
    this.close()();
    // nothing was changed, so there is no reply
    this.onSaved()((answer.reply as { tis_id: number } | undefined)?.tis_id ?? id!, fields);
  }
}
