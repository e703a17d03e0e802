import { channelsOf, luminanceOf } from '../../../core/ui/colour';

const [INK, WHITE] = ['#131313', '#ffffff'];
const GREY = [84, 98, 90];
/** Maximum luminance of a fill on which white text has a contrast of 4.5 to 1. */
const DARK_ENOUGH = 0.183;

/** Cache of the computed colours: a company has few colours, but a day may have hundreds of events. */
const known = new Map<string, { fill: string; text: string }>();

/** Returns the text colour for an event, and a fill on which it is readable: the event's colour or a darker shade. */
export function eventColours(colour = ''): { fill: string; text: string } {
  let colours = known.get(colour);
  if (!colours) known.set(colour, (colours = readable(colour)));
  return colours;
}

function readable(colour: string): { fill: string; text: string } {
  let channels = channelsOf(colour) ?? GREY;
  const [red, green, blue] = channels;
  const isLight = 0.299 * red + 0.587 * green + 0.114 * blue > 186;
  while (!isLight && luminanceOf(channels) > DARK_ENOUGH) {
    channels = channels.map((channel) => Math.floor(channel * 0.97));
  }
  return { fill: `rgb(${channels.join()})`, text: isLight ? INK : WHITE };
}
