import { localAddress, publicAddress } from './addresses.ts';
import { createApp } from './app.ts';
import { preparePreviewPictures } from './demo/preview-pictures.ts';
import { demoLogIns, seedDemo } from './demo/seed-demo.ts';
import { explainListening } from './listening.mjs';
import { outboxPath } from './outbox-page.ts';

/** Starts the local service and says where to find it. */
async function start(): Promise<void> {
  const app = await createApp();
  const { service } = app;
  const { settings, db } = service;
  const isNew = !db.get('SELECT 1 FROM users WHERE email IS NOT NULL OR deleted = 1');
  if (isNew && settings.demonstration) await seedDemo(service);
  if (settings.demonstration) preparePreviewPictures(service.pictures);

  let stopping: Promise<void> | undefined;
  /** Answers the requests that are under way first, but waits for none that hangs. */
  const stop = async (): Promise<void> => {
    setTimeout(() => process.exit(1), 5000).unref();
    await app.close();
    process.exit(0);
  };
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => (stopping ??= stop()));

  await app.listen({ host: settings.host, port: settings.port }).catch((error) => {
    throw new Error(explainListening(error));
  });
  const address = localAddress(app);
  const [first, ...others] = await demoLogIns(service);
  console.log(`Korvalta is at ${address}`);
  if (first) console.log(`Log in as ${first} with the password ${settings.demonstrationPassword}`);
  if (others.length > 0) console.log(`or, with the same one, as ${others.join(' or ')}`);
  // Who runs it for others may have no browser on this machine.
  const outboxes = [...new Set([address, publicAddress(app)])].map((start) => start + outboxPath(service));
  console.log(`The mails that it would send are at ${outboxes.join(' or ')}`);
}

start().catch((error) => {
  // A taken port or a wrong setting: where in the code that came up helps nobody.
  console.error(`Korvalta can't start: ${error instanceof Error ? error.message : error}`);
  process.exit(1);
});
