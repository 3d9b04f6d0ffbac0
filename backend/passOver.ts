/**
 * Does the work for one record. If that fails, it is logged and the answer is undefined: whatever one person has
 * stored must not keep anybody else's alarms from ringing, nor the backend from starting.
 */
export function passOverBroken<Result>(name: string, work: () => Result): Result | undefined {
  try {
    return work();
  } catch (error) {
    console.error(`Passed over: ${name}.`, error);
    return undefined;
  }
}
