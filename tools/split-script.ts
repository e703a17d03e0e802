/**
 * The build keeps each module in one piece, so whatever any screen uses of Angular comes with the first one. This takes
 * the declarations out of a script that it only exports and doesn't need itself.
 */
import { type Node, parse, type Program } from 'acorn';
import { analyze } from 'eslint-scope';

/** A statement at the top of the script, or one of the variables that it declares. */
interface Piece {
  code: string;
  start: number;
  end: number;
  /** What it declares; nothing when it is there for what it does. */
  names: string[];
  uses: Set<Piece>;
  assigns: Set<Piece>;
}

/**
 * `first` runs as the script did. `rest` exports all that the script exported, and takes what it needs from `first`,
 * which it knows under `firstName`.
 */
export function splitScript(code: string, firstName: string): { first: string; rest: string } {
  const program = parse(code, { ecmaVersion: 'latest', sourceType: 'module', ranges: true });
  const exportLists = program.body.filter(({ type }) => type === 'ExportNamedDeclaration');
  const pieces = piecesOf(program, code);
  const pieceAt = ({ range }: { range?: [number, number] }) =>
    pieces.find(({ start, end }) => range![0] >= start && range![0] < end);

  const exported = new Set<Piece>();
  const scopes = analyze(program as never, { ecmaVersion: 2025, sourceType: 'module' });
  for (const { name, identifiers, references } of scopes.globalScope!.childScopes[0]!.variables) {
    const declared = pieceAt(identifiers[0]!)!;
    declared.names.push(name);
    for (const reference of references) {
      const user = pieceAt(reference.identifier);
      if (!user) exported.add(declared);
      user?.uses.add(declared);
      if (reference.isWrite()) user?.assigns.add(declared);
    }
  }

  const forOthers = reached(exported);
  let staying = reached(
    pieces.filter((piece) => !forOthers.has(piece) || /^import\b/.test(piece.code)),
  );
  // what is imported can't be assigned to
  for (let size = 0; size < staying.size;) {
    size = staying.size;
    const writers = pieces.filter(({ assigns }) => [...assigns].some((to) => staying.has(to)));
    staying = reached([...staying, ...writers]);
  }

  const moved = pieces.filter((piece) => !staying.has(piece));
  const needed = new Set([...exported, ...moved.flatMap(({ uses }) => [...uses])]);
  const shared = [...needed].filter((piece) => staying.has(piece)).flatMap(({ names }) => names);
  const lines = (list: { code: string }[]) => list.map(({ code }) => code).join(';\n');
  return {
    first: `${lines(pieces.filter((piece) => staying.has(piece)))};\nexport{${shared}};`,
    rest: [
      `import{${shared}}from"./${firstName}"`,
      lines(moved),
      ...exportLists.map(({ start, end }) => code.slice(start, end)),
    ].join(';\n'),
  };
}

function piecesOf(program: Program, code: string): Piece[] {
  const piece = ({ start, end }: Node, keyword = ''): Piece => ({
    code: keyword + code.slice(start, end),
    start,
    end,
    names: [],
    uses: new Set(),
    assigns: new Set(),
  });
  return program.body.flatMap((node) => {
    if (node.type === 'VariableDeclaration') {
      return node.declarations.map((variable) => piece(variable, `${node.kind} `));
    }
    if (!node.type.startsWith('Export')) return piece(node);
    if (node.type === 'ExportNamedDeclaration' && !node.declaration && !node.source) return [];
    throw new Error(
      `Only a list of exports is understood: ${code.slice(node.start, node.start + 40)}`,
    );
  });
}

/** These pieces and all that they use. */
function reached(from: Iterable<Piece>): Set<Piece> {
  const found = new Set(from);
  for (const { uses } of found) uses.forEach((piece) => found.add(piece));
  return found;
}
