/** Number by number: 3.10 is newer than 3.9. Above 0 when the first is the newer one. */
export function compareVersions(first: string, second: string): number {
  const [left, right] = [first, second].map((version) =>
    version.split('.').map((part) => Number.parseInt(part, 10) || 0),
  );
  const length = Math.max(left!.length, right!.length);
  for (let index = 0; index < length; index++) {
    const difference = (left![index] ?? 0) - (right![index] ?? 0);
    if (difference !== 0) return difference;
  }
  return 0;
}
