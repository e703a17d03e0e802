import { InjectionToken } from '@angular/core';
import { openMedia, releaseMedia } from './user-media';

export interface Recording {
  /** Releases the microphone and returns the recording, also when the system has ended it before. */
  stop(): Promise<Blob>;
}

export interface MicrophoneAbility {
  /** Starts a recording. Asks for the permission if necessary, and fails with `MediaDenied` without it. */
  record(): Promise<Recording>;
}

/**
 * Recording formats, the preferred one first. AAC plays everywhere. Plain "audio/mp4" is AAC in WebKit, but Opus in
 * Chromium, where WebM is the better choice.
 */
const FORMATS = ['audio/mp4;codecs=mp4a.40.2', 'audio/webm;codecs=opus', 'audio/mp4'];
/** Bit rate of recordings: enough for speech, and quick to send. */
const BITS_PER_SECOND = 64_000;

function recordStream(stream: MediaStream): Recording {
  const recorder = new MediaRecorder(stream, {
    mimeType: FORMATS.find((type) => MediaRecorder.isTypeSupported(type)),
    audioBitsPerSecond: BITS_PER_SECOND,
  });
  const pieces: Blob[] = [];
  recorder.ondataavailable = ({ data }) => pieces.push(data);
  // "stop" also follows an error and the loss of the microphone
  const stopped = new Promise((resolve) => (recorder.onstop = resolve));
  recorder.start();
  return {
    async stop() {
      if (recorder.state !== 'inactive') recorder.stop();
      releaseMedia(stream);
      await stopped;
      return markedAsAudio(new Blob(pieces, { type: pieces[0]?.type || recorder.mimeType }));
    },
  };
}

/**
 * Marks an MP4 recording as audio. Recorders give it the brand of a video, and a server tells the kind of a file by its
 * content.
 */
export async function markedAsAudio(recording: Blob): Promise<Blob> {
  if ((await recording.slice(4, 8).text()) !== 'ftyp') return recording;
  return new Blob([recording.slice(0, 8), 'M4A ', recording.slice(12)], { type: 'audio/mp4' });
}

// a phone's web view reaches the microphone as a browser does
const microphone: MicrophoneAbility = {
  async record() {
    const stream = await openMedia({ audio: true });
    try {
      return recordStream(stream);
    } catch (error) {
      releaseMedia(stream);
      throw error;
    }
  },
};

export const MICROPHONE = new InjectionToken<MicrophoneAbility>('microphone', {
  factory: () => microphone,
});
