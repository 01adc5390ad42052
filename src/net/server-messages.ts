/*
 * Turns the messages that come with an answer into the form that the instructions controller
 * shows, and dispatches them in one action. Markup is cleaned on the way, and a failure ends in
 * the log instead of reaching the caller.
 */
import { cleanMarkup, isSafeAddress } from '../base/markup.ts';
import { dispatch } from '../base/registry.ts';
import { device } from '../core/device/device.ts';
import type { InstructionMessage, MessageButton, MessageStyle } from '../core/instruction-message.ts';
import { logError } from '../core/log.ts';
import { ANSWER_ERROR, type Answer, type InstructionMessage as ServerInstruction } from '../core/protocol.ts';
import type { ServerRequest } from './request.ts';
import { getParamsForOutput } from './request-queue.ts';

/** Shows what the service tells the user with an answer. Its texts may carry simple formatting. */
export function handleServerMessages(request: ServerRequest, { serverMessages }: Answer): void {
  if (!serverMessages || request.backgroundRequest) return;
  // Covers the conversion and the showing: a list that isn't an array throws in `map` and is
  // logged with the request's parameters.
  try {
    const messages = serverMessages.map(toMessage);
    if (messages.length > 0) dispatch({ controller: 'controllerInstructions', action: 'showMessages', messages });
  } catch (error) {
    logError(
      `${ANSWER_ERROR}.processResponse(): Rq: ${request.url}:: Server messages invalid: ${JSON.stringify(serverMessages)}`,
      { ...getParamsForOutput(request.url, request.params), error: String(error) },
    );
  }
}

/**
 * A message without a title stays without one, while a missing text becomes an empty one.
 */
function toMessage({ title, text, buttonConfig }: ServerInstruction): InstructionMessage {
  return {
    title: title && { text: cleanMarkup(title.text), ui: title.ui },
    text: cleanMarkup(text ?? ''),
    buttonConfig: buttonConfig?.map(toButton),
  };
}

/**
 * A button whose address is missing or refused by isSafeAddress keeps its label but gets no
 * callback.
 */
function toButton({ text, ui, weblink }: NonNullable<ServerInstruction['buttonConfig']>[number]): MessageButton {
  return {
    text: cleanMarkup(text),
    ui: ui as MessageStyle | undefined,
    callback: weblink && isSafeAddress(weblink) ? () => device.openAddress(weblink) : undefined,
  };
}
