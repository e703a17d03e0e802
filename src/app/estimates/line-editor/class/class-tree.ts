import type { ClassModel } from '../../../signin/configuration.model';

/** A class as a line of the popup. */
export interface ClassLine {
  item: ClassModel;
  level: number;
}

const hasActiveChildren = ({ children }: ClassModel): boolean =>
  children.some((child) => !!Number(child.active) || hasActiveChildren(child));

/** The tree from top to bottom. A class that isn't in use is shown only for what stands below it. */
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
