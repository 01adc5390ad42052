import { defineConfig } from 'vite';

const servicePort = Number(process.env.KORVALTA_PORT ?? 4300);

export default defineConfig(({ isSsrBuild }) => ({
  publicDir: isSsrBuild ? false : 'public',
  build: isSsrBuild
    ? {
        ssr: true,
        rolldownOptions: { input: 'service/main.ts' },
        outDir: 'dist/service',
        target: 'node20',
        emptyOutDir: true,
      }
    : { outDir: 'dist/client', target: 'es2023', emptyOutDir: true, assetsInlineLimit: 0 },
  // This one has no exports that Node.js could find by name.
  ssr: { noExternal: ['lz-string'] },
  server: {
    port: servicePort + 1,
    strictPort: true,
    // In development the page comes from here and everything it asks for from the local service: one origin.
    proxy: Object.fromEntries(
      ['/app', '/kvi', '/outbox', '/preview', '/server'].map((path) => [
        path,
        { target: `http://127.0.0.1:${servicePort}` },
      ]),
    ),
  },
}));
