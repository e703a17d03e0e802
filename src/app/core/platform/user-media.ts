/** Error for a camera or microphone that the user or the system has refused. */
export class MediaDenied extends Error {}

export async function openMedia(constraints: MediaStreamConstraints): Promise<MediaStream> {
  try {
    return await navigator.mediaDevices.getUserMedia(constraints);
  } catch (error) {
    const { name, message } = error as DOMException;
    throw ['NotAllowedError', 'SecurityError'].includes(name) ? new MediaDenied(message) : error;
  }
}

export function releaseMedia(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}
