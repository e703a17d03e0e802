import type { ClassModel } from '../../../company/configuration.model';

/** A class as a row of the dialog, with its level in the tree. */
export interface ClassLine {
  item: ClassModel;
  level: number;
}

const hasActiveChildren = ({ children }: ClassModel): boolean =>
  children.some((child) => !!Number(child.active) || hasActiveChildren(child));

/** The rows of a class tree, from top to bottom. An unused class is shown only for what stands below it. */
export function classLines(classes: ClassModel[], level = 1): ClassLine[] {
  return classes.flatMap((item) => {
    const hasChildren = hasActiveChildren(item);
    if (!hasChildren && !Number(item.active)) return [];
    return [{ item, level }, ...(hasChildren ? classLines(item.children, level + 1) : [])];
  });
}

/** Classes whose names contain the text. Below the top level, each brings its own sub-classes. */
export function findClasses(classes: ClassModel[], text: string, isTop = true): ClassModel[] {
  const term = text.trim().toLocaleLowerCase();
  if (!term) return classes;
  return classes.flatMap((item) => {
    const isFound = item.text.toLocaleLowerCase().includes(term);
    if (isFound && !isTop) return [item];
    const found = findClasses(item.children, term, false);
    return isFound ? [{ ...item, children: [] }, ...found] : found;
  });
}
