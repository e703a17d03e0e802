/*
 * Tests the voice recorder against a fake microphone that is granted only when a test calls
 * `allow`. This lets a test act between the request and the grant, and check the file, the alerts
 * and the release of the microphone.
 */
import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { fileType } from '../../core/files';
import { markedAsAudio, MICROPHONE, Recording } from '../../core/platform/microphone';
import { VoiceRecorderService } from './voice-recorder.service';

function setUp(bytes: Blob) {
  const stop = vi.fn(async () => bytes);
  const error = vi.fn();
  let allow!: () => void;
  const record = () => new Promise<Recording>((resolve) => (allow = () => resolve({ stop })));
  TestBed.configureTestingModule({
    providers: [
      provideTranslateService(),
      { provide: MICROPHONE, useValue: { record } },
      { provide: AlertService, useValue: { error } },
    ],
  });
  // `allow` is wrapped because the variable is assigned only when `record` runs; passing it
  // directly would hand out undefined.
  return { recorder: TestBed.inject(VoiceRecorderService), allow: () => allow(), stop, error };
}

async function recordOnce(bytes: Blob) {
  const { recorder, allow, error } = setUp(bytes);
  const started = recorder.start();
  // Works only if `start` has called `record` before it first waits, since there is nothing to
  // allow until then.
  allow();
  await started;
  return { file: await recorder.stop(), error };
}

// The types come with and without codecs, and with and without a space after the semicolon; none
// of this may reach the extension.
it.each([
  ['audio/aac', 'aac'],
  ['audio/mp4; codecs=mp4a.40.2', 'm4a'],
  ['audio/webm;codecs=opus', 'webm'],
  ['audio/ogg; codecs=opus', 'ogg'],
])('a recording of the type %s is named so that it is shown as audio', async (type, extension) => {
  const { file } = await recordOnce(new Blob(['sound'], { type }));
  expect(file!.name).toMatch(new RegExp(`^recording_\\d+\\.${extension}$`));
  expect(fileType(file!.name)).toBe('audio');
});

it('an empty recording is reported and gives no file', async () => {
  const { file, error } = await recordOnce(new Blob());
  expect(file).toBeUndefined();
  expect(error).toHaveBeenCalledExactlyOnceWith('a.errorRecordAudio');
});

it('a stop while the user is still being asked releases the microphone when it comes', async () => {
  const { recorder, allow, stop, error } = setUp(new Blob(['sound']));
  const started = recorder.start();
  // Stopping comes before `allow`, so there is no recording yet; the later grant must make `start`
  // give null and stop the microphone once.
  expect(await recorder.stop()).toBeUndefined();
  allow();
  expect(await started).toBeNull();
  expect(stop).toHaveBeenCalledOnce();
  expect(error).not.toHaveBeenCalled();
});

it("WebKit's MP4 recording gets the brand of audio, and keeps the rest", async () => {
  // Only the four characters after `ftyp` change, from `iso5` to `M4A` and a space, so the length
  // stays the same.
  const marked = await markedAsAudio(new Blob(['\0\0\0\x1cftypiso5\0\0\0\x01isom']));
  expect(await marked.text()).toBe('\0\0\0\x1cftypM4A \0\0\0\x01isom');
});
