import { onTestFinished } from 'vitest';
import { cdp } from 'vitest/browser';

interface Session {
  send(command: 'Emulation.setTimezoneOverride', options: { timezoneId: string }): Promise<void>;
}

/** The device comes to another time zone, until the test has ended. */
export async function flyTo(timezoneId: string): Promise<void> {
  const session = cdp() as unknown as Session;
  onTestFinished(() => session.send('Emulation.setTimezoneOverride', { timezoneId: '' }));
  await session.send('Emulation.setTimezoneOverride', { timezoneId });
}
