/** The files in the company's library at first. */
import type { Store } from '../core/store.ts';
import { type Colour, olivia, png } from '../seeding.ts';
import { addFile, library } from './files.ts';
import { pdf } from './pdf.ts';

const COMPANY = 'Fernhollow Tree Care';

/**
 * `kindOf` accepts this as text because it matches no other kind and has no control characters but
 * line ends.
 */
const aftercare = `Caring for your tree after our visit

1. Water deeply once a week in dry weather, for the first two summers.
2. Keep a ring of mulch 8 cm deep around the tree, a hand's width away from the trunk.
3. Leave the cuts as they are. Paint and sealant trap moisture.
4. Do not fertilise before next spring.
5. Call us if you see wilting leaves, fungus at the base or a new crack.
`;

/**
 * This and the other documents are functions, so that nothing is drawn before `seedLibrary` first
 * needs it.
 */
const insurance = () =>
  pdf(COMPANY, [
    {
      title: 'Certificate of insurance',
      blocks: [
        `This is to certify that ${COMPANY} holds the cover below for pruning, felling and stump grinding on private and public land.`,
        ['Policy number', 'FH-204-7731'],
        ['General liability', '$ 5,000,000'],
        ['Vehicles and equipment', '$ 2,000,000'],
        ["Workers' compensation", 'All crew members'],
      ],
    },
  ]);

const prices = () =>
  pdf(COMPANY, [
    {
      title: 'Price list',
      blocks: [
        'These are starting prices before tax. Your estimate depends on size, access and condition.',
        ['Consultation by an arborist', '$ 120'],
        ['Pruning, for each tree', '$ 350'],
        ['Removal, for each tree', '$ 900'],
        ['Stump grinding', '$ 180'],
        ['Emergency call-out', '$ 450'],
      ],
    },
  ]);

const pruningGuide = () =>
  pdf(COMPANY, [
    {
      title: 'Why we prune',
      blocks: [
        'Pruning takes out dead, diseased and crossing branches before they fall or rub. It lets light and air into the crown, and gives a young tree one strong leader.',
        'We never take more than a quarter of the living crown in one year, and we never top a tree.',
      ],
    },
    {
      title: 'When to prune',
      blocks: [
        'Most trees are best pruned while they are dormant. Dead wood can go at any time.',
        ['Oak', 'November to March'],
        ['Maple and birch', 'Midsummer'],
        ['Apple and pear', 'Late winter'],
        ['Pine and spruce', 'Early spring'],
      ],
    },
    {
      title: 'The three cuts',
      blocks: [
        '1. Cut a third of the way up from below, a forearm away from the trunk. This keeps the bark from tearing.',
        '2. Cut through from above, a little further out, and let the branch fall.',
        '3. Take off the stub just outside the branch collar. The collar closes the wound, so leave it whole.',
      ],
    },
  ]);

/**
 * A shape of a picture. A box is given by its corners, a disc by its centre and radius. Later shapes cover earlier
 * ones.
 */
type Shape = [Colour, 'box', number, number, number, number] | [Colour, 'disc', ...number[]];

/**
 * Colours each pixel by the last shape that covers it. Boxes leave out their right and lower
 * edges, so boxes that share an edge don't overlap.
 */
function scene(shapes: Shape[]): Buffer {
  return png(480, 360, (x, y) => {
    // For a disc, `a` and `b` are the centre and `c` is the radius; `d` stays unused. The defaults
    // are there because the type leaves a disc's count of numbers open.
    const top = shapes.findLast(([, form, a = 0, b = 0, c = 0, d = 0]) =>
      form === 'box' ? x >= a && y >= b && x < c && y < d : (x - a) ** 2 + (y - b) ** 2 < c ** 2,
    );
    // Where no shape lies, rows below 280 are grass and the others sky, which brightens downwards
    // from 176, 208, 238 at the top to 211, 225, 238 at row 280.
    return top?.[0] ?? (y > 280 ? [134, 170, 96] : [176 + (y >> 3), 208 + (y >> 4), 238]);
  });
}

const bark: Colour = [96, 70, 48];
const leaves: Colour = [62, 125, 70];
const orange: Colour = [235, 120, 30];
const steel: Colour = [52, 58, 64];

/**
 * `x` is the middle of the figure, which reaches from about `y - 15` to `y + 80`. The face comes
 * after the yellow disc and covers its lower part, so that the rest looks like a helmet.
 */
const worker = (x: number, y: number): Shape[] => [
  [steel, 'box', x - 10, y + 44, x - 1, y + 80],
  [steel, 'box', x + 1, y + 44, x + 10, y + 80],
  [orange, 'box', x - 14, y + 10, x + 14, y + 46],
  [[250, 210, 50], 'disc', x, y - 4, 11],
  [[224, 172, 132], 'box', x - 8, y - 3, x + 8, y + 10],
];

/**
 * The leaves follow the trunk to hide its top, and the workers come last: the first stands in the
 * crown and would vanish behind it. The second covers the lower end of the pale line, from row
 * 250.
 */
const crew = () =>
  scene([
    [bark, 'box', 222, 130, 254, 310],
    [leaves, 'disc', 238, 90, 80],
    [leaves, 'disc', 164, 130, 56],
    [leaves, 'disc', 312, 126, 60],
    [[240, 240, 230], 'box', 329, 150, 331, 262],
    ...worker(276, 120),
    ...worker(342, 240),
    ...worker(120, 246),
  ]);

/**
 * Order gives the depth here: the disc bites into the stump from the right, the orange body hides
 * the end of the arm from x 220 on, and the wheels lie over the body.
 */
const grinder = () =>
  scene([
    [bark, 'box', 50, 262, 140, 312],
    [[214, 180, 130], 'box', 50, 254, 140, 264],
    [[170, 176, 182], 'disc', 166, 258, 34],
    [steel, 'box', 166, 250, 240, 264],
    [orange, 'box', 220, 196, 370, 284],
    [steel, 'box', 250, 170, 330, 198],
    [steel, 'box', 368, 200, 430, 208],
    [steel, 'disc', 254, 290, 26],
    [steel, 'disc', 342, 290, 26],
  ]);

// Made once: tests go back to the seed all the time.
let contents: Record<string, Buffer> | undefined;

/**
 * The files go through `addFile` like any upload, so their kind comes from their content. Without
 * a client they are stored under client 0, and each seeding gives them new random paths.
 */
export function seedLibrary(store: Store): void {
  // The buffers are shared by every store that is seeded, so they must not be changed in place.
  // The keys become the files' names, and the last ending counts: 'Price list.v2.pdf' is a pdf.
  contents ??= {
    'Pruning guide.pdf': pruningGuide(),
    'Price list.v2.pdf': prices(),
    'Insurance certificate.pdf': insurance(),
    'Aftercare.txt': Buffer.from(aftercare),
    'Crew at work.png': crew(),
    'Stump grinder.png': grinder(),
  };
  for (const [name, bytes] of Object.entries(contents)) {
    addFile(store, { name, bytes, uploader: olivia, owner: library });
  }
}
