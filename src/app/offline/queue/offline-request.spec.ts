/*
 * Pins down how queued requests are matched with newer ones, mostly through tables of payloads and
 * expected results. The cases follow a save from the id of its record, through the choice of
 * whether a newer save takes its place, to the storage key that finds it again. Each case calls
 * pure functions with literal data, so no order of calls matters.
 */
import {
  coversChange,
  createdAt,
  gmt,
  isReplacedBy,
  OfflineRequest,
  Payload,
  projectHold,
  savedRecordId,
} from './offline-request';

/**
 * Exceeds the least accepted record id of 100,000,000 and is exact by itself, but with a
 * five-digit lead id appended it has 18 digits, too many for a safe integer.
 */
const TEMP = 1709629200000;

describe('offline requests', () => {
  it.each<[string, Payload, number | undefined]>([
    ['/clients/create', { id: TEMP, client_id: TEMP, lead_call: 1 }, TEMP],
    ['/leads/create_lead', { client_id: 10001, lead_call: 1, tmp_lead_id: TEMP }, TEMP],
    ['/leads/update_lead', { lead_id: 20001, client_id: '10001' }, 1000120001],
    ['/estimates/save', { client_id: 10001, lead_id: 20001 }, 1000120001],
    ['/estimates/save', { client_id: 10001, lead_id: 20001, tmpEstId: TEMP }, TEMP],
    ['/estimates/save', { client_id: 1234, lead_id: 5678 }, undefined], // could be an id of another kind
    ['/estimates/save', { client_id: TEMP, lead_id: 20001 }, undefined], // no exact number
    ['/invoices/create_force', { client_id: TEMP, lead_id: false, id: TEMP }, undefined],
    ['/tasks/create_task', { client_id: 10001, lead_id: 20001 }, undefined],
    ['/templates/sendEmail', { id: TEMP, client_id: 10001 }, undefined],
  ])('%s of %o saves the record %s', (path, payload, id) => {
    // The ids 1234 and 5678 join to 12345678, which is below the minimum, so that save gets no
    // record id.
    expect(savedRecordId(path, payload)).toBe(id);
  });

  // Joined digits alone can't tell projects apart: 12 with 345 and 123 with 45 both give 12345.
  // The members are therefore compared one by one, as text, so 5 equals '5'. A shared `tmpEstId`
  // outweighs a changed `lead_id`.
  it.each<[boolean, string, Payload, Payload]>([
    [true, '/estimates/save', { client_id: 5, lead_id: 7, a: 1 }, { client_id: '5', lead_id: '7' }],
    [false, '/estimates/save', { client_id: 12, lead_id: 345 }, { client_id: 123, lead_id: 45 }],
    [
      false, // two new projects of one client
      '/estimates/save',
      { client_id: 5, lead_id: false, tmp_lead_id: 1 },
      { client_id: 5, lead_id: false, tmp_lead_id: 2 },
    ],
    [
      false,
      '/leads/update_lead',
      { client_id: 12345, lead_id: 67891 },
      { client_id: 1234, lead_id: 567891 },
    ],
    [
      true,
      '/estimates/save',
      { client_id: 5, lead_id: false, tmp_lead_id: 7, tmpEstId: TEMP },
      { client_id: 5, lead_id: 20001, tmpEstId: TEMP },
    ],
    [false, '/tracker/timer', { login: '8:00' }, { login: '8:00' }],
    [false, '/tasks/create_task', { client_id: 5, lead_id: 7 }, { client_id: 5, lead_id: 7 }],
  ])('replaced: %s, %s of %o by %o', (isReplaced, path, obj, next) => {
    const queued = (url: string): OfflineRequest => ({
      id: savedRecordId(path, obj) ?? TEMP,
      created_at: '',
      url: `https://oak.example/app${url}`,
      post: true,
      obj,
    });
    expect(isReplacedBy(queued(path), path, next)).toBe(isReplaced);
    // The path is compared before the payload, so even equal content at another path replaces
    // nothing.
    expect(isReplacedBy(queued('/invoices/create_force'), path, next)).toBe(false);
  });

  it.each([
    [
      { client_id: 10001, lead_id: 20001 },
      { key: '10001_20001', text: '1000120001' },
    ],
    [
      { client_id: TEMP, lead_id: 20001 },
      { key: `${TEMP}_20001`, text: '9' },
    ],
    [{ client_id: 10001, lead_id: false }, null],
    [{ client_id: 10001, lead_id: 20001, tmpEstId: TEMP }, null],
  ])('finds the save of %o again by %o', (payload, hold) => {
    // The id 9 shows up as the hold's text only when the joined ids are too long to be exact.
    const request = (path: string): OfflineRequest => ({
      id: 9,
      created_at: '',
      url: `https://oak.example/app${path}`,
      post: true,
      obj: payload,
    });
    expect(projectHold(request('/estimates/save'))).toEqual(hold);
    expect(projectHold(request('/leads/update_lead'))).toBeNull();
  });

  // Values may differ, but every earlier member must be present in the next change, and an id must
  // name the record: two equal names alone don't count.
  it.each([
    [true, { client_id: 5, name: 'Oak' }, { client_id: 5, name: 'Elm', city: 'Paris' }],
    [false, { client_id: 5, name: 'Oak' }, { client_id: 5, city: 'Paris' }],
    [false, { client_id: 5, name: 'Oak' }, { client_id: 6, name: 'Oak' }],
    [true, { team_id: 5, hours: 8 }, { team_id: 5, hours: 9 }],
    [false, { team_id: 5, hours: 8 }, { team_id: 6, hours: 8 }],
    [false, { client_id: 5, lead_id: 1 }, { client_id: 5, lead_id: 2 }],
    [false, { name: 'Oak' }, { name: 'Oak' }],
  ])('covered: %s, %o by %o', (isCovered, earlier, next) => {
    expect(coversChange(earlier, next)).toBe(isCovered);
  });

  it('writes times as the server reads them', () => {
    expect(createdAt(new Date(2024, 2, 5, 9, 7))).toBe('2024-3-5 9:7');
    // Offsets are positive west of universal time, so the sign flips: 330 minutes are 5 hours 30,
    // giving "-0530".
    expect([-120, 330, 0, -345].map(gmt)).toEqual(['+0200', '-0530', '+0000', '+0545']);
  });
});
