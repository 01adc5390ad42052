import { type Code, sameCode } from '../base/code.ts';
import { lookup } from '../base/registry.ts';
import { openView } from '../base/views.ts';
import { alert } from './alert.ts';
import { App } from './app.ts';
import { SAMPLE_ITEM_CODE } from './protocol.ts';
import { textMarkup } from './texts.ts';

/**
 * Whether nothing may be changed now: before the log-in, and in the sample item. Unless `silent`, the user is told. It is
 * about the item that the user works in, unless another is named; 0 is none.
 */
export function checkDemo(silent = false, itemCode: Code | undefined = App.config.activeItemCode): boolean {
  const { superUser, appStatus } = App.config;
  if (superUser) return false;
  if (appStatus < 2) {
    if (!silent) offerLogIn();
    return true;
  }
  if (!sameCode(itemCode, SAMPLE_ITEM_CODE)) return false;
  // Many a form is left then as if it had saved.
  if (!silent) alert({ title: textMarkup('app.demo.save.title'), msg: textMarkup('app.demo.save.msg'), force: true });
  return true;
}

const VISITOR = 347;

/** The account of visitors: for them there are no profiles. */
export function isVisitor(): boolean {
  return sameCode(App.config.myUserCode, VISITOR);
}

/** The account in which everybody sees the same demonstration. The service knows nothing of what is in it. */
export function isPreviewAccount(): boolean {
  const { previewAccountEmails, userConfig } = App.config;
  return userConfig !== undefined && previewAccountEmails.includes(userConfig.email);
}

/** Nothing that is changed in the preview account is kept. */
export function tellPreview(): void {
  alert({ title: textMarkup('preview.save.title'), msg: textMarkup('preview.save.msg') });
}

function offerLogIn(): void {
  const answer = (yes: boolean): void => {
    if (!yes) return;
    openView('panelWebWelcome', {}, { anim: { type: 'cube', direction: 'right' }, history: false });
    lookup('StoreViewHistory').clearHistory();
  };
  alert({
    title: textMarkup('demo.title'),
    msg: textMarkup('create.item.demo.msg'),
    force: true,
    returnFunction: { fn: (given) => answer(given === 'yes') },
  });
}
