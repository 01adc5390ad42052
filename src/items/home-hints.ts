/*
 * Puts together the explanations for the home list and hands them to the instruction controller in
 * one go. Somebody who isn't logged in gets just the introduction; everybody else gets a welcome
 * that contains it, followed by hints that point at parts of the list. What a hint points at is
 * given as a function, not as an element, because the list can change while earlier messages are
 * open. The welcome also offers to switch the hints off, which is stored for the user and drops
 * hints at the controller.
 */
import type { Button } from '../base/button.ts';
import { type Markup, markup } from '../base/markup.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { App } from '../core/app.ts';
import type { InstructionMessage } from '../core/instruction-message.ts';
import { SAMPLE_ITEM_CODE } from '../core/protocol.ts';
import { text, textMarkup } from '../core/texts.ts';
import type { MessagesListModel } from '../model/list-records.ts';
import type { List } from '../toolkit/list.ts';
import type { ItemRow } from './home-rows.ts';

const OPENING_TIME = 1000;

/** Explains the home list, each part once on this device. */
export function showHomeHints(list: List<MessagesListModel>, addButton?: Button, isNewUser = false): void {
  const isLoggedIn = App.config.appStatus === 2;
  dispatch({
    controller: 'controllerInstructions',
    action: 'showMessages',
    defaults: { highlight: 'mask', ui: 'confirm' },
    messages: isLoggedIn ? [createWelcome(isNewUser), ...createListHints(list, addButton)] : [createIntroduction()],
  });
}

/**
 * Title and message have separate names because they are combined freely: 'viewItems' with
 * 'viewItems13' reads app.demo.viewItems.title and app.demo.viewItems13.msg.
 */
function hint(key: string, title: string, msg: string): InstructionMessage {
  return {
    instructionKey: key,
    title: { text: textMarkup(`app.demo.${title}.title`) },
    text: textMarkup(`app.demo.${msg}.msg`),
  };
}

/** What Korvalta is for. */
function createIntroduction(): InstructionMessage {
  const paragraphs = ['viewItems1001', 'viewItems1002'].map((name) => textMarkup(`app.demo.${name}.msg`));
  // hint() supplies the key and the title; its text is replaced by both paragraphs.
  return { ...hint('viewItemsDemo1', 'viewItems1001', 'viewItems1001'), text: drawParagraphs(paragraphs) };
}

/** With the question whether there shall be hints at all. */
function createWelcome(isNewUser: boolean): InstructionMessage {
  // The introduction's text is always reused, its title only for users who aren't new. The message
  // has a key of its own, so it isn't taken for the introduction.
  const { title, text: introduction } = createIntroduction();
  const question = textMarkup('app.demo.viewItems1004.msg');
  return {
    instructionKey: 'viewItemsDemo4',
    title: isNewUser ? { text: textMarkup('app.profile.info.welcome.text1', [App.config.userConfig?.name]) } : title,
    text: markup`${introduction}<p>${question}</p>`,
    hideOnMaskTap: false,
    buttonConfig: [
      { text: text('app.demo.viewItems1004.button.off'), callback: switchHintsOff },
      { text: text('app.demo.viewItems1004.button.on') },
    ],
  };
}

const drawParagraphs = (paragraphs: Markup[]): Markup => markup`${paragraphs.map((words) => markup`<p>${words}</p>`)}`;

/** These are shown also to those who don't want any others, except that about the button. */
function createListHints(list: List<MessagesListModel>, addButton?: Button): InstructionMessage[] {
  // The rows may be others by the time that a hint is shown.
  const findSample = () => list.store.records.find(({ data }) => data.itemCode === String(SAMPLE_ITEM_CODE));
  // The sample item is preferred if it has shortcuts, otherwise the first row that has some is
  // taken. A missing sample is skipped, and without any match the result is undefined, which
  // findNode() passes on.
  const findExample = () => [findSample(), ...list.store.records].find((record) => record && hasShortCuts(record));
  const findNode = (record?: MessagesListModel) => record && list.getNode(record);
  const forced = (key: string, title: string, msg: string, fn: () => HTMLElement | null | undefined) => ({
    ...hint(key, title, msg),
    instructionKey: { key, force: true },
    showByEl: { fn, highlight: 'square' },
  });
  // Searched for when the hint needs it, so a button that was drawn again in between is still
  // found.
  const findButton = () => list.el.querySelector<HTMLElement>('[name="filterBooking"]');
  const messages: InstructionMessage[] = [
    { ...hint('viewItems3', 'viewItems', 'viewItems13'), showByEl: { fn: () => addButton } },
    forced('viewItemsDemo5', 'viewItems1006', 'viewItems1006', findButton),
  ];
  // The hint about swiping is left out on tablets and where the list fills the screen.
  if (!lookup('viewport').tabletMode && !list.isShownInFullscreen) {
    messages.push({
      ...forced('viewItemsDemo7', 'viewItems1007', 'viewItems1007', () => findNode(findExample())),
      // The row is swiped open to demonstrate what the hint describes. It is looked up by the same
      // rule as the highlighted node.
      onCreateCallback: () => list.doSwipe(findExample(), OPENING_TIME),
    });
  }
  messages.push({
    ...forced('viewItemsDemo8', 'viewItems', 'viewItems12', () => findNode(findSample())),
    // The hint before may have left a row swiped open. It is closed before this one points at the
    // sample item.
    beforeShow: () => list.hideSwipeEl(),
  });
  return messages;
}

/**
 * Deleting alone isn't worth a demonstration: a row with just 'delete' gives false, one with
 * 'delete' and another entry true. Rows without a swipeConfig count as having none.
 */
function hasShortCuts({ data }: MessagesListModel): boolean {
  const { swipeConfig = [] } = data as Partial<ItemRow>;
  return swipeConfig.some(({ name }) => name !== 'delete');
}

function switchHintsOff(): void {
  // Set locally first, so the choice holds at once and doesn't wait for the service. The config
  // may be absent, in which case only the service is told.
  if (App.config.userConfig) App.config.userConfig.demo = 0;
  lookup('TreeStore').synchronize({ url: 'userData', params: { action: 'config', config: 'demo', value: 0 } });
  // Takes away the hints that were handed over together with the welcome, apart from the forced
  // ones.
  dispatch({ controller: 'controllerInstructions', action: 'dropHints' });
}
