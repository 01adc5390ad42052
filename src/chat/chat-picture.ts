import { ImageClass } from '../model/image.ts';

export interface ChatPicture {
  image: ImageClass;
  /** Height by width; unknown while it is on its way. */
  ratio?: number;
}

/** Reads how a message names its picture: "chatPicture||name||1 for a temporary file||ratio". */
export function readChatPicture(object: string): ChatPicture {
  const [, name = '', temporary, ratio] = object.split('||');
  const isLocal = /^(?:blob|data|file|content):/.test(name);
  const image = ImageClass.from(
    isLocal ? { source: name } : { fileName: name, path: 'kvi/chatImages/', handlePathSize: true },
  );
  if (!isLocal && temporary === '1') image.setTemporary(true);
  return { image, ratio: Number(ratio) || undefined };
}

export function writeChatPicture(name: string, isTemporary: boolean, scale: number | '' = ''): string {
  return ['chatPicture', name, isTemporary ? '1' : '0', scale].join('||');
}
