import { createServer } from 'node:net';
import { explainListening } from '../service/listening.mjs';

/** Ends with a reason when the service couldn't listen on its port, or on one further on. */
export async function refuseTakenPort(further = 0) {
  const { KORVALTA_HOST, KORVALTA_PORT = '4300' } = process.env;
  const error = await new Promise((resolve) => {
    const probe = createServer().once('error', resolve);
    const port = Number(KORVALTA_PORT) + further;
    probe.listen({ host: KORVALTA_HOST || '127.0.0.1', port }, () => probe.close(() => resolve()));
    // What isn't a port is told by the service itself.
  }).catch(() => undefined);
  if (!error) return;
  console.error(`Korvalta can't start: ${explainListening(error)}`);
  process.exit(1);
}
