/** The chat messages that colleagues have written before today. */
import { addDays, at, today } from '../core/clock.ts';
import type { Clock, DateTime } from '../core/records.ts';
import type { Store } from '../core/store.ts';
import { addFile } from '../media/files.ts';
import { pdf } from '../media/pdf.ts';
import { acting, drawTree, marcus, olivia, recording, sana } from '../seeding.ts';
import type { User } from '../signin/users.ts';
import { addMessage } from './chat.ts';

/**
 * Ids of seeded users, written out here because the seeding module supplies just Olivia, Marcus
 * and Sana. They become the sender and the recipient of messages below, so each must be the id of
 * an existing user.
 */
const [diego, nia, tomasz] = [4, 5, 6];

/**
 * Messages of one day. The first user's lines begin with ">", the other's with "<". A line may name one of the files
 * below.
 */
type Day = [daysAgo: number, clock: Clock, ...lines: string[]];

/**
 * The order in "between" has a meaning: the first user is the author of the ">" lines and the
 * second of the "<" lines. Swapping the two ids swaps the authors of the whole talk.
 */
interface Talk {
  between: [number, number];
  /** Number of the latest messages that are unread. */
  unread?: number;
  /**
   * Oldest day first. The unread messages are counted from the end of this list as it is written,
   * before anything is sorted, so a day out of order would mark the wrong messages.
   */
  days: Day[];
}

/**
 * Seventy messages, which at 30 to a page fill two pages and part of a third. The paging test
 * checks that total, and the last three lines are Diego's because they are the unread ones in
 * Olivia's list. Adding, removing or reordering lines here therefore changes what the tests
 * expect.
 */
const withDiego: Day[] = [
  [
    13,
    '07:05:00',
    '> Good morning Diego. The Larkspur job is on for today, the permit came last night.',
    '< Morning! Great, we load the chipper now.',
    '> The client has a dog. Please keep the side gate *closed*.',
    '< Will do. Do we take the stump as well?',
    '> Only the maple, not the birch.',
    '< Got it. Maple stump out, birch stays.',
    '< We are at the house. Nobody opens.',
    '> She works from home, try the back door.',
    '< Found her. Starting.',
    '> Thanks!',
  ],
  [
    12,
    '11:40:00',
    '< The big limb over the shed is hollow. I would rather rig it down than drop it.',
    '> Good call. How much longer?',
    '< Two hours, maybe a little more.',
    '> Take the time you need. I tell the next client.',
    '< Thanks. Nia has the ropes ready.',
    '> Send me a photo of the cut when it is down, please.',
    '< Sure.',
    '< Down. No scratch on the shed.',
    '> *Excellent.* Thank you both.',
  ],
  [
    9,
    '07:20:00',
    '> There is frost on the north side of town. Careful on the ladders.',
    '< We wait until nine with the climbing.',
    '> Good. The office knows.',
    '< The truck needs a new left mirror, by the way.',
    '> I have written it down. Is it safe to drive?',
    '< Yes, the glass is cracked, but it holds.',
    '> Then Tomasz changes it tonight.',
    '< Perfect.',
    '> Could you measure the spruce at 420 Main Street on your way back?',
    '< 18 metres, about 55 cm across at breast height.',
    '> That was quick!',
    '< We were in front of it.',
  ],
  [
    7,
    '15:10:00',
    '< Done at Maple Avenue. The client asks for wood chips, can we leave him a load?',
    '> Yes, free of charge. Half a truck at most.',
    '< He is happy.',
    '> So am I. He has three more oaks.',
    '< He told me about them. One has a fork that I do not like.',
    '> I will look at it on Thursday. Would you come along?',
    '< If we finish early, yes.',
    '> I ask Marcus to keep your afternoon free.',
    '< Thanks.',
  ],
  [
    5,
    '08:30:00',
    '> The town wants to know when the chipper runs on Station Road. _Monday_ Tuesday is fine with them.',
    '< Tuesday works for us. From eight on.',
    '> They close one lane from 7:45 to 12:00.',
    '< Then we need the cones and two signs.',
    '> Both are in the yard, behind the grinder.',
    '< Found them.',
    '> This is the page with the rules: https://example.com/lane-closures',
    '< I read it tonight.',
    '> Point 4 is the one that matters.',
    '< Flag person, yes. Amir can do it.',
    '> Great, I put him on the team.',
  ],
  [
    2,
    '16:05:00',
    '< We have used up the bar oil.',
    '> Two canisters come tomorrow morning.',
    '< And the small saw does not start any more.',
    '> Does it get a spark?',
    '< No. I think it is the coil.',
    '> Please bring it in. You get the spare one.',
    '< OK. See you at five.',
    '> See you.',
  ],
  [
    1,
    '12:15:00',
    '> How is the new saw?',
    '< ~Much~ lighter. Nia does not give it back.',
    '> Then she may keep it.',
    '< She says thank you.',
    '> Tomorrow starts with the safety form, please. Both afternoon jobs need it.',
    '< I have seen it. We fill it in on site.',
    '> And the finish form at the end.',
    '< Of course.',
    '< The first client of tomorrow has called me. She wants us at 8 instead of 7.',
    '< I said yes. Is that all right with you?',
    '< The gate code is 4471.',
  ],
];

/**
 * A line that consists of nothing but a file name, such as "> Roots.png", is sent as that file and
 * not as text. The name has to match a key of "files" exactly, or the bare name appears as a typed
 * message.
 */
const talks: Talk[] = [
  { between: [olivia, diego], unread: 3, days: withDiego },
  {
    between: [olivia, marcus],
    unread: 1,
    days: [
      [
        3,
        '10:00:00',
        '> Marcus, could you take over the estimate for the school?',
        '< Gladly. Do you have a picture?',
        '> Roots.png',
        '> They lift the path.',
      ],
      [1, '17:20:00', '< I have sent them the estimate. Fingers crossed!'],
    ],
  },
  {
    between: [olivia, sana],
    days: [
      [
        6,
        '09:15:00',
        '> Good morning Sana, this is for the town hall.',
        '> Insurance certificate.pdf',
        '< Thank you, they were asking for it.',
      ],
    ],
  },
  {
    between: [diego, nia],
    days: [
      [
        4,
        '06:45:00',
        '> Can you bring the long pole saw?',
        '< It is in the truck already.',
        '> You are the best. Do you know who sings here?',
        '> Pigeon.wav',
      ],
    ],
  },
  {
    between: [diego, tomasz],
    days: [
      [8, '18:10:00', '< The mirror is new. I have adjusted it for you.', '> Thank you, Tomasz!'],
    ],
  },
];

/**
 * A function, so that the PDF is built when the first seeding asks for it and not when the module
 * is loaded.
 */
const certificate = () =>
  pdf('Fernhollow Tree Care', [
    { title: 'Certificate of insurance', blocks: [['Policy number', 'FH-204-7731']] },
  ]);

// Made once: tests go back to the seed all the time.
let files: Record<string, Buffer> | undefined;

/**
 * Reads the time as UTC and writes it back as UTC, so the machine's time zone and daylight saving
 * cannot shift it. A start of 12:15:00 plus 20 minutes gives 12:35:00, and a sum past midnight
 * moves on to the next date. The slice cuts off the milliseconds and the "Z", which brings back
 * the store's form with a space between date and time.
 */
const minutesLater = (time: DateTime, minutes: number): DateTime =>
  new Date(Date.parse(`${time.replace(' ', 'T')}Z`) + minutes * 60_000)
    .toISOString()
    .slice(0, 19)
    .replace('T', ' ');

/**
 * Flattens the talks into single lines with time, sender and recipient, puts them in order of
 * time, and then sends each through addMessage, as the real chat does. The users must be in the
 * store before this runs, since every line acts as its sender.
 */
export function seedChat(store: Store): void {
  files ??= {
    'Roots.png': drawTree(2),
    'Insurance certificate.pdf': certificate(),
    // a wood pigeon, more or less
    'Pigeon.wav': recording(2.2, [0, 0.35, 0.95, 1.45, 1.75]),
  };
  const lines = talks.flatMap(({ between: [one, other], unread = 0, days }) => {
    // Lines of a day follow each other by two minutes: the eleventh line of a day that starts at
    // 12:15 is sent at 12:35. The first two characters, the mark and the space, decide who writes
    // and are then cut off.
    const all = days.flatMap(([daysAgo, clock, ...lines]) =>
      lines.map((line, place) => ({
        sent: minutesLater(`${addDays(today(), -daysAgo)} ${clock}`, place * 2),
        from: line.startsWith('>') ? one : other,
        to: line.startsWith('>') ? other : one,
        words: line.slice(2),
      })),
    );
    // With 70 lines and three unread, the lines from index 67 on are marked. With none unread the
    // limit is the length itself, which no index reaches. This has to happen per talk, before the
    // talks are merged.
    return all.map((line, index) => ({ ...line, unread: index >= all.length - unread }));
  });

  // The talks are listed by partner, yet the chat takes a higher id for a newer message, both for
  // paging and for the order of colleagues. Adding the rows by time keeps ids and times in step.
  // Comparing as text works because the times have a fixed width and run from year to second.
  lines.sort((a, b) => a.sent.localeCompare(b.sent));
  for (const { sent, from, to, words, unread } of lines) {
    // addMessage takes no time but stamps its row with now(), so the past moment has to be set
    // around the call.
    at(sent, () => {
      const bytes = files?.[words];
      // The file is owned by the recipient and uploaded by the sender, the same pairing that
      // contentOf in chat.ts demands of a file sent by a user.
      const content = bytes
        ? addFile(store, { name: words, bytes, uploader: from, owner: { kind: 'chat', id: to } })
        : words;
      addMessage(acting(store, from), to, content, unread);
    });
  }
}

/** Adds many messages for a long chat: the two users write in turn and repeat the seed's texts. */
export function addManyMessages(store: Store, one: User, other: User, count: number): void {
  // Skips the day and the clock at the head of each entry, then cuts the marks off the lines.
  const words = withDiego.flatMap(([, , ...lines]) => lines).map((line) => line.slice(2));
  // Even indexes are written by the first user and odd ones by the second, whoever said the text
  // in the seed. After the seventieth text the list starts again. The messages count as read and
  // carry the time of the call, as no earlier moment is set here.
  for (let index = 0; index < count; index++) {
    const [user, to] = index % 2 ? [other, one.id] : [one, other.id];
    addMessage({ store, user }, to, words[index % words.length]!, false);
  }
}
