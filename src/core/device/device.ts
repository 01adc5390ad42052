import { page } from '../app.ts';
import type { Device } from './bridge.ts';
import { BrowserDevice } from './browser-device.ts';

declare module '../app.ts' {
  interface PageNamespace {
    /** The phone's app hands its bridge over before the client loads. */
    device?: Device;
  }
}

/** What the client runs on. */
export let device: Device = page.device ?? new BrowserDevice();

/** For tests. */
export function useDevice(other: Device): void {
  device = other;
}
