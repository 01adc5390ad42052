import { type Markup, markup } from '../../base/markup.ts';
import { type DataOf, DataRecord, dateField, textField, wholeField } from '../../base/record.ts';
import { registerView } from '../../base/views.ts';
import { parseDate } from '../../core/dates.ts';
import type { UserActivityRow } from '../../core/protocol.ts';
import { text } from '../../core/texts.ts';
import { shareStore } from '../../model/shared-stores.ts';
import { showProfile } from '../../shell/open-profile.ts';
import { ActivityStore } from './activity-store.ts';
import { AdministratorList, drawActivityRow, drawUserPicture, getNewMark } from './administrator-list.ts';

declare module '../../base/views.ts' {
  interface Views {
    panelUserActivity: ViewUserActivity;
  }
}

const fields = {
  USER_CD: wholeField(),
  USER_NAME: textField(),
  ACTIVITY: textField(),
  APPVERSION: textField(),
  DEVICE: textField(),
  EMAIL: textField(),
  ITEMS: textField(),
  LAST_ACTIVITY: dateField(parseDate),
  LAT: textField(),
  LNG: textField(),
  OS: textField(),
  OS_VERSION: textField(),
  PICTURE_REFERENCE: textField(),
};

interface Extras extends Pick<UserActivityRow, 'JOIN_TIME' | 'TOTAL_ERRORS'> {
  NEW: string;
}

class ModelUserActivity extends DataRecord<DataOf<typeof fields> & Extras> {
  static override readonly fields = fields;
}

const userActivity = shareStore(
  ActivityStore.create<ActivityStore<ModelUserActivity>>({
    model: ModelUserActivity,
    mode: 'userActivity',
    prepare: (rows) => (rows as UserActivityRow[]).map((row) => ({ ...row, NEW: getNewMark(row.JOIN_TIME) })),
  }),
);

/** The users of the service or of one item, by when they were last here. */
export class ViewUserActivity extends AdministratorList<ModelUserActivity> {
  protected override readonly store = userActivity;
  protected override readonly title = text('superUser.userActivity');
  protected override readonly drawRow = drawUser;

  protected override onItemtapAction({ USER_CD }: ModelUserActivity['data']): void {
    showProfile(USER_CD);
  }
}

function drawUser(user: ModelUserActivity['data']): Markup {
  const { TOTAL_ERRORS: errors, OS_VERSION: version } = user;
  const system = version ? `${user.OS} (${version})` : user.OS;
  const figures = Object.entries({
    UC: user.USER_CD,
    AC: user.ACTIVITY,
    IC: user.ITEMS,
    os: system,
    AV: user.APPVERSION,
    ER: errors > 0 ? markup`<span class="activityBadge">${errors}</span>` : errors,
  });
  return drawActivityRow({
    picture: drawUserPicture(user),
    title: `${user.NEW}${user.USER_NAME}`,
    time: user.LAST_ACTIVITY,
    details: figures.map(([label, value], index) => markup`${index > 0 && ', '}${label}:\u00a0${value}`),
  });
}

registerView('panelUserActivity', ViewUserActivity);
