import { DelayedTask } from '../base/delayed-task.ts';
import { dispatch } from '../base/registry.ts';
import { App } from './app.ts';

/** 10: an event in the life of the application, such as a pause. */
export type UsageType = 10;

/** Tells the service that a page is looked at, where the service wants to know. The first moments belong to the page. */
export function sendEventTracking({ page, info, type }: { page: string; info?: string; type?: UsageType }): void {
  if (!App.config.tracking) return;
  const params = {
    text: ['UserPath', page, info].filter(Boolean).join('||'),
    type,
    device: App.config.deviceType,
    clientVersion: App.config.clientVersion,
  };
  new DelayedTask(() =>
    dispatch({ controller: 'controllerApp', action: 'send', url: 'alive', backgroundRequest: true, params }),
  ).delay(2000);
}
