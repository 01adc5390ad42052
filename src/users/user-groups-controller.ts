import { lookup, register } from '../base/registry.ts';
import { openView } from '../base/views.ts';
import { checkDemo } from '../core/demo-guard.ts';
import type { PeopleAnswer } from '../core/protocol.ts';
import type { GroupField, UserGroupModel } from '../model/user-group.ts';
import { type ClientAnswer, NOT_SENT } from '../net/request.ts';

declare module '../base/registry.ts' {
  interface Controllers {
    controllerUserGroups: typeof controllerUserGroups;
  }
}

interface SaveOptions {
  data: UserGroupModel;
  /** Of a group that is there: what the user has changed. Somebody else may have changed the rest. */
  changedFields: readonly GroupField[];
  /** Keeps a new group whose first answer was lost from being there twice. */
  insertId: string;
  callback: (answer: ClientAnswer & PeopleAnswer) => void;
}

const TIMEOUT = 600_000;

/** The one way by which groups of people and items are made and changed. */
const controllerUserGroups = {
  /** Without a group, a new one is made. */
  newForm({ activeItem }: { activeItem?: UserGroupModel } = {}): void {
    openView('panelUserGroupForm', { activeItem }, { history: false });
  },

  save({ data: group, changedFields, insertId, callback }: SaveOptions): void {
    // Groups belong to no item.
    if (checkDemo(false, 0)) {
      callback(NOT_SENT);
      return;
    }
    const { userGroupCode, name, description, isPublic, admin } = group.data;
    const isNew = group.isNew();
    lookup('TreeStore').synchronize({
      url: 'userGroupData',
      timeout: TIMEOUT,
      isEntry: true,
      params: {
        action: isNew ? 'insert' : 'update',
        userGroupCode,
        name,
        description,
        isPublic: isPublic ? 1 : 0,
        admin: admin ? 1 : 0,
        insertId: isNew ? insertId : undefined,
        changedFields: isNew ? undefined : JSON.stringify(changedFields),
      },
      callbackFunction: callback,
    });
  },
};

register('controllerUserGroups', controllerUserGroups);
