/** The species and types of work from which users choose. */
import type { TreeSpecies, TreeWorkType } from './records.ts';

/**
 * Ids are positions in this list counted from 1, so 'Sugar maple' is 1 and 'Apple' is 12, while 0
 * stays free for a tree without a species. Stored trees keep these numbers, so new species belong
 * at the end; inserting one earlier would turn existing trees into another species.
 */
export const species: TreeSpecies[] = (
  [
    ['Sugar maple', 'Acer saccharum', '#c8551b'],
    ['Red oak', 'Quercus rubra', '#8c3b2a'],
    ['White pine', 'Pinus strobus', '#2f7d5b'],
    ['White spruce', 'Picea glauca', '#4b7f8c'],
    ['White cedar', 'Thuja occidentalis', '#5d7f2e'],
    ['Paper birch', 'Betula papyrifera', '#8f8a72'],
    ['American beech', 'Fagus grandifolia', '#a8762b'],
    ['Basswood', 'Tilia americana', '#6f9a3c'],
    ['Black walnut', 'Juglans nigra', '#5a4632'],
    ['Silver maple', 'Acer saccharinum', '#9a5fa0'],
    ['Norway spruce', 'Picea abies', '#24584a'],
    ['Apple', 'Malus domestica', '#b8334a'],
  ] as const
).map(([trees_name_eng, trees_name_lat, trees_color], index) => ({
  trees_id: index + 1,
  trees_name_eng,
  trees_name_lat,
  trees_color,
}));

/**
 * Here too the id follows from the order: 'Deadwood' is 3, and stored trees refer to it by that
 * number.
 */
export const workTypes: TreeWorkType[] = (
  [
    ['Prune', 'P'],
    ['Crown reduction', 'CR'],
    ['Deadwood', 'DW'],
    ['Remove', 'R'],
    ['Stump grinding', 'SG'],
    ['Cabling', 'C'],
    ['Root feeding', 'RF'],
    ['Pest treatment', 'PT'],
  ] as const
).map(([ip_name, ip_name_short], index) => ({ ip_id: index + 1, ip_name, ip_name_short }));
