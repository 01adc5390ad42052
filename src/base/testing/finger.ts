import { cdp } from 'vitest/browser';

export type Point = [x: number, y: number];

interface Session {
  send(
    command: 'Input.dispatchTouchEvent',
    options: { type: string; touchPoints: object[]; timestamp?: number },
  ): unknown;
  send(command: 'Emulation.setTouchEmulationEnabled', options: { enabled: boolean }): unknown;
}

let down: object[] = [];

/** Real touches for tests in the browser. Each step says where the fingers are; an empty one lifts them all. */
export async function touch(...steps: Point[][]): Promise<void> {
  for (const fingers of steps) {
    const points = fingers.map(([x, y], id) => ({ ...toWindow(x, y), id }));
    if (points.length < down.length) await send({ type: 'touchEnd', touchPoints: down.slice(points.length) });
    else await send({ type: points.length > down.length ? 'touchStart' : 'touchMove', touchPoints: points });
    down = points;
  }
}

async function send(options: { type: string; touchPoints: object[]; timestamp?: number }): Promise<void> {
  const session = cdp() as unknown as Session;
  // Without this, no clicks follow the touches.
  isTouchScreen ??= session.send('Emulation.setTouchEmulationEnabled', { enabled: true });
  await isTouchScreen;
  await session.send('Input.dispatchTouchEvent', options);
}

let isTouchScreen: unknown;

/** A tap that the browser dates so many milliseconds after 1970. */
export async function tapAt([x, y]: Point, time: number): Promise<void> {
  const options = { timestamp: time / 1000 };
  await send({ type: 'touchStart', touchPoints: [toWindow(x, y)], ...options });
  await send({ type: 'touchEnd', touchPoints: [], ...options });
}

/** One finger along a path, lifted at its end. */
export function swipe(...path: Point[]): Promise<void> {
  return touch(...path.map((point) => [point]), []);
}

export function middle(el: Element): Point {
  const { left, top, width, height } = el.getBoundingClientRect();
  return [left + width / 2, top + height / 2];
}

/** The test page is a frame that may be drawn smaller than it is. */
function toWindow(x: number, y: number): { x: number; y: number } {
  const frame = window.frameElement?.getBoundingClientRect();
  if (!frame) return { x, y };
  return { x: frame.left + (x * frame.width) / innerWidth, y: frame.top + (y * frame.height) / innerHeight };
}
