/*
 * Pins down the exact ids of the pins, since the map keeps one picture per id: looks that differ
 * need different ids. The table compares ids built from small sample records with literal strings,
 * and the last test checks that replaced letters still tell names apart.
 */
import { agendaPinId, leadPinId, taskPinId, treePinId, userPinId, workorderPinId } from './pin-ids';

const dollars = { template: '{currency}{amount}', symbol: '$', separator: ',' };
const lead = { call: 0, client: { workorders_count: 0 }, priority: 'Regular', lead_days: 6 };
const estimate = { calculation: { totalServices: 90 }, crews: [{ name: 'CL' }, { name: 'GR' }] };
const oak = { ti_tree_priority: 'high', ti_tree_number: 7, tree_type: { trees_color: '#aa5500' } };

describe('icon ids', () => {
  // '$90.00 CL, GR' has 13 characters and keeps its crews, which come from the estimate because
  // the sum is 0 and `crew_name` is empty. With four crews the label would have 20, above the
  // limit of 16, so only the amount is left.
  it.each([
    [
      leadPinId('#2debe1', {
        ...lead,
        estimator: { id: 1 },
        call: 1,
        client: { workorders_count: 12 },
        lead_days: 55,
      }),
      'leadPin_2debe16072170_a0a0a0_2debe1112Regular55',
    ],
    [leadPinId('', lead), 'leadPin6072170_a0a0a0_00E64D00Regular6'],
    [
      leadPinId('#2debe1', { ...lead, estimator: 'none' }),
      'leadPin_2debe16072170_a0a0a0_00E64D00Regular6',
    ],
    [
      taskPinId('#040075', { task_start_date: '2024-12-04 09:00:00', ass_id: 3 }),
      'taskPin2024-12-04_09_00_006260_040075_a0a0a0170',
    ],
    [userPinId({ color: '#ffd23d', firstname: 'june', lastname: 'M' }), 'userPin6482_ffd23dJM'],
    [
      workorderPinId(dollars, { sum_actual_without_tax: 1200, crew_name: ['BT'], estimate }),
      '_1_200.00_BT',
    ],
    [
      workorderPinId(dollars, { sum_actual_without_tax: '0.00', crew_name: [], estimate }),
      '_90.00_CL__GR',
    ],
    [workorderPinId(dollars, { crew_name: ['CL', 'GR', 'BT', 'PR'] }), '_0.00'],
    [agendaPinId(3, ''), 'agenda#ff00003'],
    [treePinId(oak), 'treeInventory_pin_id1red#aa55007'],
    [treePinId({ ti_tree_number: 7 }, true), 'treeInventory_pin_id0.5green7'],
  ])('gives %s', (id, expected) => expect(id).toBe(expected));

  // Without the codes at the end, both users would get 'userPin6482__'; the first letter of the
  // first name adds '-183'.
  it('tells names apart that differ only in letters outside A to Z', () => {
    const ids = [
      userPinId({ firstname: 'سامي', lastname: 'حداد' }),
      userPinId({ firstname: 'ليلى', lastname: 'ناصر' }),
      workorderPinId(dollars, { crew_name: ['شمال'] }),
      workorderPinId(dollars, { crew_name: ['جنوب'] }),
    ];
    expect(new Set(ids).size).toBe(4);
    expect(ids.join('')).toMatch(/^[\w.-]+$/);
  });
});
