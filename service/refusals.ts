/*
 * Wraps the function that answers a request, so that a refusal thrown in it leaves with a message
 * in the user's language. The message is written into the answer of the error that was caught, and
 * that same error is thrown on. Which text it gets depends on the item asked for first, then on
 * the error code, then on a last reading; whatever is left gets a general text.
 */
import { type Answer, FOR_ADMINISTRATORS, type LanguageCode, LOCKED, SAMPLE_ITEM_CODE } from '../src/core/protocol.ts';
import { type Reason, Refused, type UserCall } from './calls.ts';
import { isPreview } from './preview-account.ts';
import { text, writeNumber } from './texts.ts';

/**
 * For requests whose screens say nothing when they are refused: the answer explains it, or only the reasons that the
 * screen doesn't know.
 */
export function explained<Result extends Answer>(
  answer: (call: UserCall) => Result | Promise<Result>,
  isUnknown: (reason: Reason) => boolean = () => true,
): (call: UserCall) => Promise<Result> {
  return async (call) => {
    try {
      // Without the await, a rejected promise would leave the try block and the catch would never
      // see it.
      return await answer(call);
    } catch (error) {
      // Errors of other kinds, refusals that already carry messages and reasons that isUnknown
      // turns down go on unchanged.
      if (!(error instanceof Refused) || error.answer.serverMessages || !isUnknown(error.answer)) throw error;
      // The client of the preview account says itself that it is one.
      if (isPreview(call.user)) throw error;
      error.answer.serverMessages = [explain(call, error.answer)];
      throw error;
    }
  };
}

function explain({ params, langCode }: UserCall, { error, lastReading }: Reason) {
  // The item comes under either name; ic counts only when itemCode gives null or undefined.
  const itemCode = params.number('itemCode') ?? params.number('ic');
  if (itemCode === SAMPLE_ITEM_CODE) return toMessage(langCode, 'app.demo.save.title', 'app.demo.save.msg');
  if (error?.errorCode === LOCKED) return toMessage(langCode, 'item.is.locked', 'item.locked.alert.text');
  if (error?.errorCode === FOR_ADMINISTRATORS) {
    return toMessage(langCode, 'general.server.error.title', 'item.admin.lost.text');
  }
  // Compared with undefined, since a last reading of 0 has to be told as well.
  if (lastReading !== undefined) {
    const key = 'item.config.valueMovementCounter';
    return toMessage(langCode, `${key}.label`, `${key}.validation.toolow`, [writeNumber(langCode, lastReading)]);
  }
  return toMessage(langCode, 'general.server.error.title', 'general.refused.text');
}

export function toMessage(langCode: LanguageCode, title: string, message: string, values?: string[]) {
  return { title: { text: text(langCode, title), ui: 'decline' as const }, text: text(langCode, message, values) };
}
