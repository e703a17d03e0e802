/*
 * Sends a report together with its photos, at once or after a wait. Photos without a server path
 * are first held on the device, then the report is tried through the queue of held calls. The try
 * uploads what still lacks a path, puts the paths into the report and posts it; its result decides
 * whether the report is taken, has failed or waits. The stored uploads link these steps: a path
 * noted there spares a later try the upload.
 */
import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { readable } from '../core/alert/alert.model';
import { AlertService } from '../core/alert/alert.service';
import { HttpService } from '../core/http.service';
import type { MediaFile } from '../core/media-file';
import { Answer, AskService } from './ask.service';
import type { WaitingPath } from './calls';
import type { ChangeOutcome } from './changes.service';
import { withPhotoPaths, withPhotos } from './files/held-file';
import { HeldFilesService } from './files/held-files.service';
import { ImageUploadSyncService } from './files/image-upload-sync.service';
import { HeldCallsService } from './queue/held-calls.service';
import type { Payload } from './queue/offline-request';
import { currentOwner } from './cache/own-records';
import { Refused, Unanswered } from './replay/outcome';
import { serverPathOf } from './queue/save-body';
import { notKeptText } from './queue/stored-work';
import type { ServerIds } from './queue/waiting-work';
import { WaitingWorkService } from './queue/waiting-work.service';

/** Sends reports with photos, such as that of an incident. Without network a report waits as a whole. */
@Service()
export class ReportsService {
  private readonly http = inject(HttpService);
  private readonly ask = inject(AskService);
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);
  private readonly work = inject(WaitingWorkService);
  private readonly calls = inject(HeldCallsService);
  private readonly held = inject(HeldFilesService);
  private readonly uploads = inject(ImageUploadSyncService);

  /**
   * Sends a report and always resolves. The photos that the server lacks are uploaded, and the report names all of
   * them. The user has been told of a report that waits or has failed. After a failure nothing is kept, and the same
   * photos may be sent again.
   */
  async send(path: WaitingPath, body: Payload, files: MediaFile[]): Promise<ChangeOutcome> {
    // Read once, before the first `await`, so that uploads and clean-up stay with this user even
    // if another signs in meanwhile.
    const owner = currentOwner(this.http);
    // A photo without a server path goes by its uuid for now. With c.png on the server and a.png
    // new, the list is `uploads/c.png` and the uuid of a.png.
    const photos = files.map(
      ({ uuid, serverUrl, filepath }) => serverPathOf(serverUrl) || serverPathOf(filepath) || uuid,
    );
    const uuids = files.map(({ uuid }) => uuid);
    try {
      // A uuid in the list means that no path was found for that photo.
      const unsent = files.filter(({ uuid }) => photos.includes(uuid));
      // Has to come before the try, since `upload` finds photos only among the stored requests.
      await this.held.holdWith(path, unsent);
    } catch (error) {
      console.error('Error while holding the photos of a report: ', error);
      this.alert.error(readable(this.translate.instant(notKeptText(error))));
      return 'failed';
    }

    const call = { url: path, doc: withPhotos(path, body, photos) };
    const attempt = async (_: string, marked: unknown) => {
      try {
        const named = await this.upload(uuids, owner);
        // The paths are filled in at each try, because they are known only after the uploads.
        const sent = withPhotoPaths({ path, body: marked as Payload }, named);
        const answer = await this.ask.post(path, sent);
        // Success and refusal are final. Any other failure gives `undefined`, which leaves the
        // report waiting.
        return !answer.failure || answer.failure === 'refused' ? answer : undefined;
      } catch (failure) {
        if (failure instanceof Unanswered) return undefined;
        // A refused photo counts as a refusal of the whole report; unexpected errors are passed
        // on.
        if (!(failure instanceof Refused)) throw failure;
        return { failure: 'refused', message: failure.message } satisfies Answer<never>;
      }
    };
    const answer = await this.calls.tryOrHold<Answer<unknown>>(call, attempt, {
      mayOvertake: true,
    });
    // A string is already the outcome, such as 'waiting'; an object is the answer that `attempt`
    // returned.
    if (typeof answer === 'string') return answer;
    if (answer.failure) {
      const text = answer.message || this.translate.instant('a.weCanNotProcess');
      this.alert.error({ ...readable(text), unique: 'ask' });
      return 'failed';
    }
    // The server has the report by now, so a failed clean-up is only logged. Returning 'failed'
    // would invite the user to send it twice.
    await this.held.drop(uuids, owner).catch(console.error);
    return 'taken';
  }

  /** Uploads held photos. Resolves to their entries, with their paths on the server. */
  private async upload(uuids: string[], owner: string) {
    const read = async () =>
      (await this.work.read('uploadRequests', owner)).filter(({ item }) =>
        uuids.includes(item.files[0].uuid),
      );
    const noIds: ServerIds = {};
    // One after another; entries with a path are skipped, so a repeated try uploads only what is
    // missing.
    for (const { item, note } of await read()) {
      if (note.path) continue;
      const { requestUrl, requestPayload } = item.uploadRequest;
      const call = { path: requestUrl, body: requestPayload };
      await this.uploads.send({ list: 'uploadRequests', item, note, ...call }, noIds);
    }
    // Read again, because the entries from before the loop lack the paths that the uploads have
    // just brought.
    return read();
  }
}
