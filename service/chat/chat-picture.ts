import type { MessageAnswer } from '../../src/core/protocol.ts';
import { Refused, type UserCall } from '../calls.ts';
import { readCropInfo } from '../pictures.ts';

/** Keeps the picture that came with a request. Answers what stands for it in a message, or nothing without a picture. */
export async function keepChatPicture({ file, params, service }: UserCall): Promise<string | null> {
  if (!file) return null;
  const name = await service.pictures.add('chatImages', file, readCropInfo(params.json('cropInfo')));
  if (!name) throw new Refused();
  return ['chatPicture', name, 0, await service.pictures.ratioOf('chatImages', name)].join('||');
}

/** What the sender's client is told of the picture in the message. One that was sent again is kept once. */
export function confirmChatPicture({ service }: UserCall, sent: string | null, stored: string | null = null) {
  if (sent && sent !== stored) service.pictures.remove('chatImages', readChatPicture(sent).fileName ?? null);
  return readChatPicture(stored);
}

export function readChatPicture(object: string | null): Pick<MessageAnswer, 'fileName' | 'scale'> {
  const [kind, fileName, , scale] = (object ?? '').split('||');
  return kind === 'chatPicture' ? { fileName, scale: Number(scale) } : {};
}
