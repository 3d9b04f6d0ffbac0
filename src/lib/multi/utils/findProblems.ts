/** What is wrong with a form, by the names of its fields: one sentence each. */
export type Problems = Partial<Record<string, string>>;

/** Of a zod schema, without needing zod's code here. */
interface Rules {
  safeParse(values: unknown): { error?: { issues: { path: PropertyKey[]; message: string }[] } };
}

/** Checks all fields at once; each gets the message of the first rule that it breaks. */
export function findProblems(rules: Rules, values: object): Problems {
  const problems: Problems = {};
  for (const { path, message } of rules.safeParse(values).error?.issues ?? []) problems[String(path[0])] ??= message;
  return problems;
}
