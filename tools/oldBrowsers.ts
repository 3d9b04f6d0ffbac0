// A rule for the linter: nothing of the language or the browser is used that came after the oldest browsers we serve.
// What is asked for with `?.` first is let through, as is what a browser never had: its callers know that.
import compat, { type BrowserName, type Identifier } from '@mdn/browser-compat-data' with { type: 'json' };
import type { Rule } from 'eslint';
import ts from 'typescript';

const { api, javascript } = compat;
const builtins = javascript.builtins!;

/** The entry for what a name of TypeScript's own libraries stands for: `Map.groupBy`, `set.union`, `structuredClone`. */
function findFeature(symbol: ts.Symbol | undefined, ownerType?: string): Identifier | undefined {
  const declaration = symbol?.declarations?.find((one) => one.getSourceFile().fileName.includes('/typescript/lib/'));
  if (!symbol || !declaration) return;
  const { name } = symbol;
  const holder = ts.findAncestor(
    declaration.parent,
    (node) => ts.isInterfaceDeclaration(node) || ts.isVariableDeclaration(node) || ts.isModuleDeclaration(node)
  ) as ts.NamedDeclaration | undefined;
  if (!holder) return builtins[name] ?? api[name] ?? api.Window![name];
  const owner = holder.name!.getText().replace(/^Readonly|Constructor$|(?<=Iterator)Object/g, '');
  if (ts.isVariableDeclaration(holder)) return api[owner]?.[`${name}_static`];
  // The browser's mixins have no entries of their own.
  return builtins[owner]?.[name] ?? api[owner]?.[name] ?? api[ownerType ?? '']?.[name] ?? api.Element![name];
}

function findFirstVersion(feature: Identifier, browser: BrowserName): number {
  const versions = [feature.__compat?.support[browser] ?? []]
    .flat()
    .filter(
      (one) =>
        !one.prefix && !one.flags && !one.alternative_name && (!one.version_removed || one.partial_implementation)
    )
    .map(({ version_added }) => parseFloat(String(version_added)))
    .filter(Number.isFinite);
  return versions.length ? Math.min(...versions) : 0;
}

export const oldBrowsers: Rule.RuleModule = {
  meta: { type: 'problem', schema: [{ type: 'object' }] },
  create(context) {
    const { program, esTreeNodeToTSNodeMap: nodes } = context.sourceCode.parserServices;
    const checker = (program as ts.Program).getTypeChecker();
    const oldest = Object.entries(context.options[0]) as [BrowserName, number][];

    function judge(node: Rule.Node, name: object, owner?: object): void {
      if (('optional' in node.parent! && node.parent.optional) || !nodes.get(name)) return;
      const ownerType = owner && nodes.get(owner) && checker.getTypeAtLocation(nodes.get(owner)).getSymbol()?.name;
      const feature = findFeature(checker.getSymbolAtLocation(nodes.get(name)), ownerType);
      for (const [browser, version] of feature ? oldest : []) {
        const first = findFirstVersion(feature!, browser);
        if (first > version) context.report({ node, message: `This needs ${browser} ${first}; we serve ${version}.` });
      }
    }

    return {
      MemberExpression: (node) => void (node.computed || judge(node, node.property, node.object)),
      ':matches(CallExpression, NewExpression) > Identifier.callee, MemberExpression > Identifier.object': (
        node: Rule.Node
      ) => judge(node, node)
    };
  }
};
