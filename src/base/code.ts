/** Users, items and records have codes. The service sends them as numbers or as digits in a text. */
export type Code = string | number;

/** Whether two codes name the same thing: 47 and "47" do. */
export function sameCode(first: Code | null | undefined, second: Code | null | undefined): boolean {
  return String(first ?? '') === String(second ?? '');
}
