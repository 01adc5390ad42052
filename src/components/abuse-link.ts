import type { Code } from '../base/code.ts';
import { reportAbuse } from '../core/abuse-report.ts';
import { alert } from '../core/alert.ts';
import { text, textMarkup } from '../core/texts.ts';
import { ClickableText } from '../toolkit/clickable-text.ts';

/** Lets the user tell the service's administrators of an item. `screen` can't be used until they have been told. */
export function createAbuseLink(screen: { getBody(): HTMLElement }, itemCode?: Code): ClickableText {
  const report = (): void => reportAbuse(screen, `itemCode:${itemCode}`);
  const ask = (): void =>
    alert({
      title: text('abuse.question.title'),
      msg: textMarkup('abuse.question.msg'),
      force: true,
      returnFunction: { fn: (answer) => answer === 'yes' && report() },
    });
  return ClickableText.create({ cls: 'buttonAbuse', html: textMarkup('abuse.question.title'), functions: [ask] });
}
