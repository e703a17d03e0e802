import { channelsOf, luminanceOf } from '../../../core/ui/colour';

const [INK, WHITE] = ['#131313', '#ffffff'];
const GREY = [84, 98, 90];
/** The brightest fill on which white text stands out by 4.5 to 1. */
const DARK_ENOUGH = 0.183;

/** A company has a few colours, and a day hundreds of events. */
const known = new Map<string, { fill: string; text: string }>();

/** What is written on an event of this colour, and the fill on which that can be read: the colour itself, or a darker one. */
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
