import type { Answer, LanguageCode } from '../src/core/protocol.ts';
import { type Reason, Refused, type UserCall } from './calls.ts';
import { SAMPLE_ITEM } from './sample/sample-item.ts';
import { text } from './texts.ts';

const LOCKED = 1;
const FOR_ADMINISTRATORS = 2;

/** For requests whose screens say nothing when they are refused: the answer explains it. */
export function explained<Result extends Answer>(
  answer: (call: UserCall) => Result | Promise<Result>,
): (call: UserCall) => Promise<Result> {
  return async (call) => {
    try {
      return await answer(call);
    } catch (error) {
      if (!(error instanceof Refused) || error.answer.serverMessages) throw error;
      throw new Refused({ ...error.answer, serverMessages: [explain(call, error.answer)] });
    }
  };
}

function explain({ params, langCode }: UserCall, { error }: Reason) {
  const itemCode = params.number('itemCode') ?? params.number('ic');
  if (itemCode === SAMPLE_ITEM) return toMessage(langCode, 'app.demo.save.title', 'app.demo.save.msg');
  if (error?.errorCode === LOCKED) return toMessage(langCode, 'item.is.locked', 'item.locked.alert.text');
  if (error?.errorCode === FOR_ADMINISTRATORS) {
    return toMessage(langCode, 'general.server.error.title', 'item.admin.lost.text');
  }
  return toMessage(langCode, 'general.server.error.title', 'general.server.error.text');
}

export function toMessage(langCode: LanguageCode, title: string, message: string, values?: string[]) {
  return { title: { text: text(langCode, title), ui: 'decline' as const }, text: text(langCode, message, values) };
}
