import { now } from '../base/clock.ts';
import { buildSettings } from '../core/build-settings.ts';
import { getStartOptions } from '../core/local-config.ts';
import { getUrl, URLHelper } from '../core/urls.ts';

/** The service's correction script. The browser runs it only when it is exactly what this build expects. */
export function loadOverwrites(): void {
  const { overwritesIntegrity } = buildSettings;
  if (!overwritesIntegrity) return;
  const address = getUrl('app/overwrites/overwrites.js');
  const script = document.createElement('script');
  script.id = 'kv_init_scr';
  script.integrity = overwritesIntegrity;
  script.crossOrigin = 'anonymous';
  script.src = getStartOptions().dev ? address : URLHelper.add(address, `ts=${now()}`);
  document.head.prepend(script);
}
