/*
 * Gives super users a list of shared links, 100 to a page. The same query function serves both
 * steps: by `userCode` it finds the codes of the links, by `linkCode` it loads the rows for a list
 * of codes.
 */
import type { LinkRow } from '../../src/core/protocol.ts';
import { listSharedLinks, type SharedLink } from '../links.ts';
import { inFoundOrder, readCodes, type Search } from '../search.ts';
import { utcTime } from '../times.ts';

/** Links that users have shared, by when they were last used. */
export default {
  mode: 'linking',
  isForSuperUsers: true,
  pageSize: 100,
  ...inFoundOrder(
    (call) => listSharedLinks(call.service.db, 'userCode', readCodes(call, 'users')).map(({ linkCode }) => linkCode),
    ({ service: { db } }, codes) => listSharedLinks(db, 'linkCode', JSON.stringify(codes)).map(toRow),
    (row) => row.LINK_TRACKING_CD,
  ),
} satisfies Search;

/**
 * An item's name stands in only for a missing title, not for an empty one. Empty parts drop out
 * with their comma: 'Van' and 'Mia' give 'Van, Mia', a missing user name just 'Van'.
 */
function toRow(link: SharedLink): LinkRow {
  return {
    LINK_TRACKING_CD: link.linkCode,
    TRACKING_ID: link.trackingId,
    TRACKING_INFO: [link.title ?? link.itemName, link.userName].filter(Boolean).join(', '),
    ITEM_CD: link.itemCode ?? '',
    AD_SHOW_CD: link.adShowCode ?? '',
    USER_CD: link.userCode,
    SHOWED: link.showed,
    VIEWED: link.viewed,
    CREATE_TIME: utcTime(link.createTime),
    LAST_ACTIVITY: utcTime(link.lastActivity),
  };
}
