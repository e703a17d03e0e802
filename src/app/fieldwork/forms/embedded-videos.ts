const PLAYER = /^https:\/\/www\.youtube(-nocookie)?\.com\/embed\//;
const PLAYING = 1;
/** Message that makes a YouTube player report its state; YouTube's own script isn't loaded into the page. */
const LISTEN = JSON.stringify({ event: 'listening', id: 1, channel: 'widget' });
const PAUSE = JSON.stringify({ event: 'command', func: 'pauseVideo', args: '' });

/** Pauses the other embedded videos when one starts. The returned function stops this. */
export function playOneAtATime(host: HTMLElement): () => void {
  const players = [...host.querySelectorAll('iframe')]
    .filter(({ src }) => PLAYER.test(src))
    .map(listening);
  for (const player of players) {
    player.title ||= 'YouTube';
    player.addEventListener('load', () => say(player, LISTEN));
  }
  const hear = ({ source, data }: MessageEvent) => {
    const player = players.find(({ contentWindow }) => contentWindow === source);
    if (!player || stateOf(data) !== PLAYING) return;
    for (const other of players) if (other !== player) say(other, PAUSE);
  };
  addEventListener('message', hear);
  return () => removeEventListener('message', hear);
}

const say = ({ contentWindow, src }: HTMLIFrameElement, message: string) =>
  contentWindow?.postMessage(message, new URL(src).origin);

/** Returns a player that accepts commands. It is a new iframe, as a changed `src` would add a step to the history. */
function listening(player: HTMLIFrameElement): HTMLIFrameElement {
  const address = new URL(player.src);
  if (address.searchParams.get('enablejsapi') === '1') {
    say(player, LISTEN); // it may have loaded
    return player;
  }
  address.searchParams.set('enablejsapi', '1');
  const fresh = player.cloneNode() as HTMLIFrameElement;
  fresh.src = address.href;
  player.replaceWith(fresh);
  return fresh;
}

function stateOf(message: unknown): unknown {
  try {
    const { info } = JSON.parse(String(message)) as { info?: { playerState?: number } };
    return info?.playerState ?? info;
  } catch {
    return undefined; // not a player's
  }
}
