/*
 * Reads the app's source through the TypeScript compiler, without running it, to find the keys
 * under which the data store is written. The search starts at the store's own set methods, goes to
 * their calls, and wherever a function merely passes its own parameter on as the key, to that
 * function's callers. The expressions found there are worked out to texts, with '1' where a value
 * is unknown. The test then asks `isListed` about each text.
 */
import assert from 'node:assert/strict';
import { join } from 'node:path';
import { test } from 'node:test';
import ts from 'typescript';
import { isListed } from '../src/app/core/stored-keys.ts';

const root = join(import.meta.dirname, '..');
const { config } = ts.readConfigFile(join(root, 'tsconfig.app.json'), ts.sys.readFile);
const { fileNames, options } = ts.parseJsonConfigFileContent(config, ts.sys, root);
const program = ts.createProgram(fileNames, options);
const checker = program.getTypeChecker();

/** Stands for what only the running app knows, such as a record's id. */
const UNKNOWN = '1';

/**
 * Collects depth first with the node itself included, so parents come before their children and
 * matches inside matches count too.
 */
function allIn<T extends ts.Node>(node: ts.Node, is: (node: ts.Node) => node is T): T[] {
  const found = is(node) ? [node] : [];
  ts.forEachChild(node, (child) => void found.push(...allIn(child, is)));
  return found;
}

function declarationOf(node: ts.Node): ts.Declaration | undefined {
  const symbol = checker.getSymbolAtLocation(node);
  // An imported name has only an alias symbol, so the declaration has to be taken from the symbol
  // it points to.
  const isImported = symbol && symbol.flags & ts.SymbolFlags.Alias;
  return (isImported ? checker.getAliasedSymbol(symbol) : symbol)?.valueDeclaration;
}

/** Lists the texts that an expression may give. */
function textsOf(node?: ts.Node): string[] {
  if (!node) return [UNKNOWN];
  // Only a union has `types`; any other type becomes a list of itself, so the next check serves
  // both.
  const { types = [checker.getTypeAtLocation(node)] } = checker.getTypeAtLocation(
    node,
  ) as ts.UnionType;
  if (types.every((type) => type.isStringLiteral())) return types.map(({ value }) => value);
  // Pairs every start with every end. A template `chat_${id}_messages` with an unknown id grows
  // from 'chat_' to 'chat_1' to 'chat_1_messages'.
  const join = (left: string[], right: string[]) =>
    left.flatMap((start) => right.map((end) => start + end));
  if (ts.isTemplateExpression(node))
    return node.templateSpans.reduce(
      (texts, { expression, literal }) => join(join(texts, textsOf(expression)), [literal.text]),
      [node.head.text],
    );
  if (ts.isBinaryExpression(node)) return join(textsOf(node.left), textsOf(node.right));
  if (ts.isElementAccessExpression(node)) {
    const record = declarationOf(node.expression);
    const values = record ? allIn(record, ts.isPropertyAssignment) : [];
    // The index isn't worked out: any value of the record may be meant, so all of them are given.
    return values.flatMap(({ initializer }) => textsOf(initializer));
  }
  if (ts.isCallExpression(node)) {
    const called = checker.getResolvedSignature(node)?.declaration as ts.FunctionLikeDeclaration;
    const body = called?.body;
    return textsOf(
      body && ts.isBlock(body) ? allIn(body, ts.isReturnStatement)[0]?.expression : body,
    );
  }
  const declared = declarationOf(node);
  const isValue =
    declared && (ts.isVariableDeclaration(declared) || ts.isPropertyDeclaration(declared));
  return textsOf(isValue ? declared.initializer : undefined);
}

/** Finds the keys under which `DataStoreService` stores something, with the files that give them. */
function storedKeys(): Map<string, string> {
  const sources = program.getSourceFiles().filter(({ fileName }) => fileName.includes('/src/app/'));
  // Groups calls by the last name before the parentheses, so `this.store.setItem(…)` is found
  // under `setItem`.
  const calls = Map.groupBy(
    sources.flatMap((source) => allIn(source, ts.isCallExpression)),
    ({ expression }) => expression.getText().replace(/.*\W/s, ''),
  );
  const store = sources.find(({ fileName }) => fileName.endsWith('/data-store.service.ts'))!;
  const writes = allIn(store, ts.isMethodDeclaration).filter((it) =>
    /^set/.test(it.name.getText()),
  );
  /** The functions that store something, with the place of the key among their parameters. */
  const writers = new Map<ts.Node, number>(writes.map((write) => [write, 0]));
  const keys = new Map<string, string>();
  // A Map's loop also visits entries added while it runs, so writers found below get their turn.
  // Setting a known writer again adds no further turn.
  for (const [writer, place] of writers) {
    // An arrow function has no name of its own; the declaration it is assigned to has it.
    const { name } = (ts.isArrowFunction(writer) ? writer.parent : writer) as ts.NamedDeclaration;
    for (const call of calls.get(name?.getText() ?? '') ?? []) {
      // The name only narrows the search. Another class may have a method of the same name, so the
      // resolved declaration decides.
      if (checker.getResolvedSignature(call)?.declaration !== writer) continue;
      const key = call.arguments[place];
      const given = key && declarationOf(key);
      // the key comes from a caller of this function, which writes as well
      if (given && ts.isParameter(given))
        writers.set(given.parent, given.parent.parameters.indexOf(given));
      else for (const text of textsOf(key)) keys.set(text, call.getSourceFile().fileName);
    }
  }
  return keys;
}

test('each key of the store has a kind, as a full device deletes caches', () => {
  const keys = storedKeys();
  // Without this, a search that finds nothing would pass, as an empty list has no unlisted keys.
  assert.ok(keys.has('authorization') && keys.has('chat_1_messages'));
  // what begins with a value is the key of some record
  const isKnown = (key: string) => !key.startsWith(UNKNOWN);
  const unlisted = [...keys].filter(([key]) => isKnown(key) && !isListed(key));
  assert.deepEqual(unlisted, [], 'List them in src/app/core/stored-keys.ts');
});
