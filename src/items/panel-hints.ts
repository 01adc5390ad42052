/*
 * Puts together the messages that explain an item's panel and sends them to
 * controllerInstructions. Members read one on the panel, one on each module and one on the
 * settings; somebody invited reads about his answers. Both ways end in show, which adds the common
 * defaults. The components come from the caller, so that a message can point at the one it
 * explains.
 */
import { sameCode } from '../base/code.ts';
import type { Component } from '../base/component.ts';
import { type Markup, markup } from '../base/markup.ts';
import { dispatch } from '../base/registry.ts';
import { getDemoConfig } from '../core/hints.ts';
import type { InstructionMessage } from '../core/instruction-message.ts';
import { SAMPLE_ITEM_CODE } from '../core/protocol.ts';
import { textMarkup } from '../core/texts.ts';
import type { Item } from '../model/item.ts';
import type { ItemModule } from './item-modules.ts';
import type { PanelPart } from './panel-content.ts';

/** Explains an item's parts to a member, each once on this device. */
export function showMemberHints(modules: ReadonlyMap<ItemModule, Component>, settings: Component): void {
  const hint = (key: string, title: string, msg: string, showByEl?: Component): InstructionMessage => ({
    instructionKey: key,
    title: { text: textMarkup(title) },
    text: textMarkup(msg),
    showByEl,
  });
  // The spread has to come first: hint sets the bare key, which is then replaced by the key
  // together with the module's version.
  const ofModules = [...modules].map(
    ([
      {
        text,
        hint: { key, version, msg },
      },
      icon,
    ]) => ({
      ...hint(key, text, msg, icon),
      instructionKey: { key, version },
    }),
  );
  show([
    hint('viewItem21', 'app.demo.viewItem21.title', 'app.demo.viewItem21.msg'),
    ...ofModules,
    hint('viewItem28', 'app.demo.viewItemForm.title', 'app.demo.viewItem28.msg', settings),
  ]);
}

/** Explains what an invited person can do. */
export function showInvitationHints(item: Item, parts: ReadonlyMap<PanelPart, Component>, info: Component): void {
  // These messages carry no instructionKey, so this one entry decides for all four together.
  if (getDemoConfig('viewItem1')) return;
  const what = `app.demo.viewItem1${sameCode(item.itemCode, SAMPLE_ITEM_CODE) ? 'b' : 'a'}.msg`;
  // A part that the panel doesn't have is missing from the map, so the function can return
  // undefined.
  const hint = (text: Markup, el: Component | undefined, highlight?: string): InstructionMessage => ({
    title: { text: textMarkup('app.demo.viewItem11.title') },
    text,
    showByEl: { fn: () => el, highlight },
  });
  show([
    hint(markup`${textMarkup(what)} ${textMarkup('app.demo.viewItem1.msg')}`, parts.get('accept'), 'box'),
    hint(textMarkup('app.demo.viewItem11.msg'), parts.get('delete'), 'box'),
    hint(textMarkup('app.demo.viewItem12.msg'), parts.get('abuse'), 'box'),
    hint(textMarkup('app.demo.viewItem13.msg'), info),
  ]);
}

function show(messages: InstructionMessage[]): void {
  // The first three messages to an invited person bring a 'box' of their own in showByEl.
  const defaults = { highlight: 'mask', ui: 'confirm' } as const;
  dispatch({ controller: 'controllerInstructions', action: 'showMessages', defaults, messages });
}
