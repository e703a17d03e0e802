import { hasAllWords } from '../../../core/text';
import {
  CatalogueTree,
  isCategory,
  itemsOf,
  ServiceCategoryNode,
} from '../../../company/catalogue/category-tree';
import type { ServiceModel } from '../../../company/models/service.model';

/** The parts of the catalogue that a picker can offer. */
export type CatalogueType = 'all' | 'services' | 'products' | 'bundles';

export interface CatalogueLine {
  item: ServiceCategoryNode | ServiceModel;
  level: number;
}

/** Chosen catalogue items as a screen provides them: ids, or the items themselves. */
export type GivenItems = readonly (number | Partial<Pick<ServiceModel, 'serviceId' | '_id'>>)[];

export function idsOf(given: GivenItems | null | undefined): number[] {
  const ids = (given ?? []).map((one) =>
    Number(typeof one === 'object' ? one?.serviceId || one?._id : one),
  );
  return [...new Set(ids.filter(Boolean))];
}

/** The catalogue's items that can be chosen. Disabled ones are left out unless wanted, and so are empty categories. */
export function offeredTree(tree: CatalogueTree, withDisabled: boolean): CatalogueTree {
  return tree.flatMap((node): CatalogueTree => {
    if (!isCategory(node)) return withDisabled || !node._disabled ? [node] : [];
    const children = offeredTree(node.children, withDisabled);
    return children.length ? [{ ...node, children }] : [];
  });
}

/** Flattens the catalogue's tree into lines, from top to bottom. */
export function treeLines(tree: CatalogueTree, level = 1): CatalogueLine[] {
  return tree.flatMap((item) => [
    { item, level },
    ...(isCategory(item) ? treeLines(item.children, level + 1) : []),
  ]);
}

export const findItems = (tree: CatalogueTree, text: string) =>
  itemsOf(tree).filter(({ name }) => hasAllWords([String(name)], text));

/** Ids of all items in a category, which are chosen and removed with it. */
export function wholeOf(category: ServiceCategoryNode): number[] {
  if (category.selectable === false) return [];
  return category.children.flatMap((node) => (isCategory(node) ? wholeOf(node) : idsOf([node])));
}

export function isWhole(category: ServiceCategoryNode, ids: readonly number[]): boolean {
  const whole = wholeOf(category);
  return whole.length > 0 && whole.every((id) => ids.includes(id));
}

/** Ids to add to a choice when disabled items are shown, so that a completely chosen category stays complete. */
export function disabledOfWhole(tree: CatalogueTree, ids: readonly number[]): number[] {
  return tree.filter(isCategory).flatMap((category) => {
    const [sold] = offeredTree([category], false).filter(isCategory);
    return sold && isWhole(sold, ids) ? wholeOf(category) : disabledOfWhole(category.children, ids);
  });
}
