import type { CategoryNode } from '../../../../server/company/records';
import type { Raw } from '../models/raw';
import type { RawService, ServiceModel } from '../models/service.model';

/** A category of the catalogue with its items and subcategories. */
export interface ServiceCategoryNode {
  text: string;
  children: CatalogueTree;
  /** Whether the category can be chosen as a whole; true by default. */
  selectable?: boolean;
}

export type CatalogueTree = (ServiceCategoryNode | ServiceModel)[];

type RawTree = (Raw<CategoryNode> | RawService)[];

export function isCategory(node: ServiceCategoryNode | ServiceModel): node is ServiceCategoryNode {
  return 'text' in node;
}

export function readTree(
  raw: RawTree | null | undefined,
  format: (item: RawService) => ServiceModel,
): CatalogueTree {
  return (raw ?? []).map((node) =>
    'text' in node
      ? { ...node, text: node.text ?? '', children: readTree(node.children, format) }
      : format(node as RawService),
  );
}

/** Lists the items in a tree's categories, at any depth. */
export function itemsOf(tree: CatalogueTree): ServiceModel[] {
  return tree.flatMap((node) => (isCategory(node) ? itemsOf(node.children) : node));
}

/**
 * Merges all categories of the same name, and lists each name once in them. The last occurrence decides on the place.
 */
export function joinTrees(tree: CatalogueTree): CatalogueTree {
  const joined = new Map<string, ServiceCategoryNode | ServiceModel>();
  for (const node of [...tree].reverse()) {
    const key = isCategory(node) ? `category ${node.text}` : `item ${node.name}`;
    const last = joined.get(key);
    if (!last) joined.set(key, node);
    else if (isCategory(last) && isCategory(node)) {
      joined.set(key, { ...last, children: [...last.children, ...node.children] });
    }
  }
  return [...joined.values()]
    .reverse()
    .map((node) => (isCategory(node) ? { ...node, children: joinTrees(node.children) } : node));
}
