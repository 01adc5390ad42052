import type { Code } from '../base/code.ts';
import { lookup } from '../base/registry.ts';
import { App } from '../core/app.ts';
import { formatDate } from '../core/dates.ts';
import { text } from '../core/texts.ts';
import { HeaderElement } from './header-element.ts';
import { getMemberPicture } from './member-row.ts';

/** Says whose record it is, and why it can't be changed. */
export function createOwnerHeader(userCode: Code): HeaderElement {
  const owner = lookup('TreeStore').getUser(userCode);
  return HeaderElement.create({
    picture: getMemberPicture(userCode),
    preTitle: text('item.entry.form.disabled.preTitle'),
    title: owner?.name ?? '',
    info: text('item.entry.form.disabled.info', [owner?.name]),
  });
}

/** Above the records of a closed period. */
export function createArchiveHeader({ fromPeriod, toPeriod }: { fromPeriod?: Date; toPeriod?: Date }): HeaderElement {
  const write = (date?: Date): string => (date ? formatDate(date, App.config.formatDate) : '');
  return HeaderElement.create({
    title: text('archived'),
    info: text('item.statistics.fromToInfo', [write(fromPeriod), write(toPeriod)]),
  });
}
