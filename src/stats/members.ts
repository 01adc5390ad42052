import { type Code, sameCode } from '../base/code.ts';
import { type Markup, markup } from '../base/markup.ts';
import { lookup } from '../base/registry.ts';
import { App } from '../core/app.ts';
import { logError } from '../core/log.ts';
import type { ItemStatistics } from '../core/protocol.ts';
import { colorMark } from './color-mark.ts';
import { FURTHER_COLORS } from './palette.ts';

/** Somebody with figures, and his colour in all charts. */
export interface StatisticsMember {
  userCode: Code;
  name: string;
  color: string;
}

const FIRST_COLOR = '#3366cc';
const COLORS = ['#dc3912', '#ff9900', '#109618', '#990099', '#0099c6', ...FURTHER_COLORS];

/** The user himself comes first, then the others by their names. */
export function _sortUsers(users: ItemStatistics['itemUsers']): StatisticsMember[] {
  const isOther = ({ userCode }: { userCode: Code }): number => Number(!sameCode(userCode, App.config.myUserCode));
  return users
    .filter(({ hasData }) => hasData)
    .sort((one, other) => isOther(one) - isOther(other) || (one.name < other.name ? -1 : 1))
    .map(({ userCode, name }, index) => ({ userCode, name, color: getColor(index) }));
}

/** After the last colour they begin again, but the first one is the user's own. Paler, they are easier on the eye. */
function getColor(index: number): string {
  const color = index === 0 ? FIRST_COLOR : COLORS[(index - 1) % COLORS.length];
  return `color-mix(in srgb, ${color} 75%, var(--kv-surface))`;
}

/** Somebody who has left no trace but an entry still has a name, if the user has ever met him. */
export function getUserDataObject(members: readonly StatisticsMember[], userCode: Code): StatisticsMember {
  const member = members.find((each) => sameCode(each.userCode, userCode));
  if (member) return member;
  const user = lookup('TreeStore').getUser(userCode);
  if (!user) logError(`Statistics: User not found: ${userCode}`);
  return { userCode, name: user?.name ?? '?', color: '#000000' };
}

export function getUserDataHTML({ color, name }: StatisticsMember): Markup {
  return markup`<span class="statisticsMember">${colorMark(color)}${name}</span>`;
}
