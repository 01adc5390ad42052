// Why the service can't listen, and what to do. In plain JavaScript, since `npm start` asks before anything is built.

/** @param {NodeJS.ErrnoException & { port?: number }} error */
export function explainListening({ code, port, message }) {
  const other = 'choose another one with KORVALTA_PORT.';
  if (code === 'EADDRINUSE')
    return `port ${port} is taken, perhaps by Korvalta itself. End what runs there, or ${other}`;
  if (code === 'EACCES') return `port ${port} is only for administrators of this machine: ${other}`;
  return `KORVALTA_HOST has to be an address of this machine (${message}).`;
}
