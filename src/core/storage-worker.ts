import { compress } from './compressor.ts';

/** Compresses large values away from the page's thread. */
export type CompressRequest = [tag: 'korvalta', key: string, text: string, id: number];
export type CompressAnswer = [key: string, compressed: string, id: number];

/** The part of a worker's own scope that is used here; the page's types name another one. */
interface WorkerScope {
  onmessage: ((event: MessageEvent<CompressRequest>) => void) | null;
  postMessage(answer: CompressAnswer): void;
}

const scope = globalThis as unknown as WorkerScope;

scope.onmessage = ({ data: [tag, key, text, id] }) => {
  if (tag === 'korvalta') scope.postMessage([key, compress(text), id]);
};
