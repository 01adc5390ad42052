/** Beyond this zoom, map servers have no tiles. */
export const LARGEST_TILE_ZOOM = 19;

const SERVERS = ['a', 'b', 'c'];

/** Where a tile comes from. The pattern may name one of several servers with {s} and finer pictures with {r}. */
export function getTileAddress(pattern: string, x: number, y: number, z: number): string {
  const values: Record<string, string | number | undefined> = {
    x,
    y,
    z,
    s: SERVERS[(x + y) % SERVERS.length],
    r: devicePixelRatio > 1 ? '@2x' : '',
  };
  return pattern.replace(/\{(\w)\}/g, (placeholder, name) => String(values[name] ?? placeholder));
}
