import type { Code } from '../base/code.ts';
import { lookup } from '../base/registry.ts';
import { text, textMarkup } from '../core/texts.ts';
import { HeaderElement } from './header-element.ts';
import { InlineInfo } from './inline-info.ts';
import { getMemberPicture } from './member-row.ts';

/** Says whose record it is, and why it can't be changed. */
export function createOwnerHeader(userCode: Code): HeaderElement {
  const owner = lookup('TreeStore').getUser(userCode);
  const picture = getMemberPicture(userCode);
  // In some items members don't know each other.
  if (!owner?.name) return HeaderElement.create({ picture, info: text('item.entry.form.disabled.hidden') });
  return HeaderElement.create({
    picture,
    preTitle: text('item.entry.form.disabled.preTitle'),
    title: owner.name,
    info: text('item.entry.form.disabled.info', [owner.name]),
  });
}

/** Above the records of a closed period. */
export function createArchiveHeader({ fromPeriod, toPeriod }: { fromPeriod?: Date; toPeriod?: Date }): HeaderElement {
  const dates = [fromPeriod, toPeriod].map((value) => InlineInfo.getMarkup({ type: 'date', value }));
  return HeaderElement.create({ title: text('archived'), info: textMarkup('item.statistics.fromToInfo', dates) });
}
