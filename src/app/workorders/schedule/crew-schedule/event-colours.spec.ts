/*
 * Checks the fill and text colour that eventColours returns for sample colours, then the contrast
 * between the two over 216 evenly spread colours.
 */
import { channelsOf, luminanceOf } from '../../../core/ui/colour';
import { eventColours } from './event-colours';

// #ffbb00 only just gets dark text: 0.299 * 255 + 0.587 * 187 is about 186.01, and the limit is
// 186.
it.each([
  ['#fff', 'rgb(255,255,255)', '#131313'],
  ['#8e44ad', 'rgb(142,68,173)', '#ffffff'],
  ['#ffbb00', 'rgb(255,187,0)', '#131313'],
  ['', 'rgb(84,98,90)', '#ffffff'],
])('an event in %j is filled with %s and written on in %s', (colour, fill, text) => {
  expect(eventColours(colour)).toEqual({ fill, text });
});

it('text can be read on every colour', () => {
  const parts = ['00', '33', '66', '99', 'cc', 'ff'];
  const colours = parts.flatMap((r) => parts.flatMap((g) => parts.map((b) => `#${r}${g}${b}`)));
  const contrasts = colours.map((colour) => {
    const { fill, text } = eventColours(colour);
    const lights = [fill.match(/\d+/g)!.map(Number), channelsOf(text)!].map(luminanceOf);
    // The lighter one goes on top, whether that is the fill or the text.
    return (Math.max(...lights) + 0.05) / (Math.min(...lights) + 0.05);
  });
  expect(Math.min(...contrasts)).toBeGreaterThanOrEqual(4.5);
});
