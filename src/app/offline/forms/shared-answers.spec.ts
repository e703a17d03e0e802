/*
 * Checks which answer goes to the server when the user, the office or both have changed it since
 * the user began. A table holds one answer per case, put under the key `answer`, and a single test
 * runs them all with the same `words`. Those decide how a clash ends: `what` and `hours` are in
 * them, so a row is joined field by field, while `street` and `size` aren't, so an address or a
 * file is taken whole from the user. The survey has a test of its own, as it is recognised by its
 * key together with a question.
 */
import { withAnswersOfOthers } from './shared-answers';

/**
 * Without tools the key is left out. Each key used here also stands in `words`; a single foreign
 * one would make the row count as a whole.
 */
const row = (what: string, hours: number, tools?: object[]) => ({
  what,
  hours,
  ...(tools && { tools }),
});
/** A survey "climb" and the fields of a row. */
const words = {
  climb: 'Climb',
  'climb:rope': 'Rope',
  what: 'What',
  hours: 'Hours',
  tools: 'Tools',
};
const [fell, haul, chip] = [row('fell', 2), row('haul', 1), row('chip', 3)];

describe('the answers of a changed form', () => {
  // `seen` lists versions, the oldest first, not one answer. With Ayr and Troon seen, mine Ayr and
  // theirs Troon, Ayr is sent: Troon is only what the user sent before, so it isn't a change by
  // the office. In the case of the deleted row, chip moves from the third place to the second, so
  // a comparison by place would take it for a changed haul.
  const cases: [what: string, seen: unknown[], mine: unknown, theirs: unknown, sent: unknown][] = [
    ['only the office has changed', ['Ayr'], 'Ayr', 'Troon', 'Troon'],
    ['only the user has changed', ['Ayr'], 'Troon', 'Ayr', 'Troon'],
    ['both have changed', ['Ayr'], 'Troon', 'Irvine', 'Troon'],
    ['the office has given first', [undefined], '', 'Troon', 'Troon'],
    ['the user has deleted', ['Ayr'], undefined, 'Ayr', undefined],
    [
      'the user has changed twice, and whose first change waits',
      ['Ayr', 'Troon'],
      'Troon',
      'Ayr',
      'Troon',
    ],
    ['the user has changed back after an answer was lost', ['Ayr', 'Troon'], 'Ayr', 'Troon', 'Ayr'],
    [
      'consist of boxes that both have ticked',
      [{ helmet: false, gloves: false }],
      { helmet: true, gloves: false },
      { helmet: false, gloves: true },
      { helmet: true, gloves: true },
    ],
    [
      'are parts of an address, which belong together',
      [{ street: 'High St', city: 'Ayr' }],
      { street: 'Low St', city: 'Ayr' },
      { street: 'High St', city: 'Troon' },
      { street: 'Low St', city: 'Ayr' },
    ],
    [
      'are a list from which the user has deleted a row, beside one that the office has corrected',
      [[fell, haul, chip]],
      [fell, chip],
      [fell, haul, row('chip', 4)],
      [fell, row('chip', 4)],
    ],
    [
      'are a list whose rows the office has completed, of which the user has changed one',
      [[fell, haul, chip]],
      [fell, row('haul', 9), chip],
      [row('fell', 5), row('haul', 5), row('chip', 5)],
      [row('fell', 5), row('haul', 9), row('chip', 5)],
    ],
    [
      'are a list in whose row both have changed another field',
      [[fell, haul]],
      [row('fell the elm', 2), haul],
      [row('fell', 6), haul],
      [row('fell the elm', 6), haul],
    ],
    [
      'are a list of files, of which both have replaced the same',
      [[{ name: 'a', size: 1 }]],
      [{ name: 'b', size: 1 }],
      [{ name: 'a', size: 2 }],
      [{ name: 'b', size: 1 }],
    ],
    [
      'stand in a form within the form',
      [{ data: fell }],
      { data: row('chip', 2) },
      { data: row('fell', 3) },
      { data: row('chip', 3) },
    ],
    [
      'are a list to which both have added a row',
      [[fell]],
      [fell, haul],
      [fell, chip],
      [fell, chip, haul],
    ],
    [
      'are lists within lists',
      [[row('fell', 2, [{ saw: 1 }]), row('haul', 1, [{ truck: 1 }])]],
      [row('fell', 2, [{ saw: 1 }, { rope: 2 }]), row('haul', 1, [{ truck: 1 }])],
      [row('fell', 2, [{ saw: 1 }]), row('haul', 1, [{ truck: 2 }])],
      [row('fell', 2, [{ saw: 1 }, { rope: 2 }]), row('haul', 1, [{ truck: 2 }])],
    ],
  ];
  it.each(cases)('that %s', (_what, seen, mine, theirs, sent) => {
    const versions = seen.map((answer) => ({ answer }));
    // `toEqual` takes a key with undefined for a missing one, so a deleted answer may come back
    // either way.
    expect(withAnswersOfOthers(versions, { answer: mine }, { answer: theirs }, words)).toEqual({
      answer: sent,
    });
  });

  it('that are those of a survey are joined question by question', () => {
    // Only `climb:rope` is in `words`, not the saddle: one known question is enough to make the
    // record a survey.
    const climb = { rope: 'good', saddle: 'good' };
    const mine = { climb: { ...climb, saddle: 'bad' } };
    const theirs = { climb: { ...climb, rope: 'bad' } };
    expect(withAnswersOfOthers([{ climb }], mine, theirs, words)).toEqual({
      climb: { rope: 'bad', saddle: 'bad' },
    });
  });
});
