import type { CategoryNode } from '../../../../server/signin/company/records';
import type { Raw } from '../models/raw';
import type { RawService, ServiceModel } from '../models/service.model';

/** A category of the catalogue, with all that stands in it. */
export interface ServiceCategoryNode {
  text: string;
  children: CatalogueTree;
  /** False when it can't be chosen as a whole. */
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

/** What stands in the categories, at any depth. */
export function itemsOf(tree: CatalogueTree): ServiceModel[] {
  return tree.flatMap((node) => (isCategory(node) ? itemsOf(node.children) : node));
}

/** Makes one of all categories of the same name, and shows each name once in it. The last one gives the place. */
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
