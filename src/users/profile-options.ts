/*
 * Builds the rows that lead on from a profile, among them those for administering an account.
 * Creating a row does nothing yet: its handler opens a view or dispatches to a controller when it
 * is tapped. Deletion takes two steps, a question first and then, from the button that confirms
 * it, the request to the service.
 */
import type { PanelLifecycle } from '../base/panel-lifecycle.ts';
import { dispatch } from '../base/registry.ts';
import { hasView, openViewByName } from '../base/views.ts';
import { text } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import type { User } from '../model/user.ts';
import { TextFieldOption } from '../toolkit/option-row.ts';

/** A row of the profile that leads on. */
export function createOption(id: string, label: string, image: string, handler: () => void): TextFieldOption {
  return TextFieldOption.create({
    id,
    label,
    image: { img: getImageUrl(image), mask: true },
    hasNarrow: true,
    autoRemoveClick: true,
    handler,
  });
}

/** What those who look after the service can do with an account. */
export function createAdministration(profile: PanelLifecycle, user: User): TextFieldOption[] {
  const { userCode } = user;
  const activity = createOption('userActivity', text('superUser.activity'), 'Button_time.png', () =>
    openViewByName('panelSearchUserActivity', { userCode }),
  );
  // The history is asked for at the tap and not when the row is built, so it fits the state of the
  // profile at that moment.
  const performance = createOption('userPerformance', text('superUser.userPerformance'), 'Button_statistics.png', () =>
    dispatch({
      controller: 'controllerSharingPerformance',
      action: 'showGenerealStatistics',
      viewConfig: { userObject: user, extraParams: { userCode } },
      history: profile.getHistory(),
    }),
  );
  const deletion = TextFieldOption.create({
    label: text('profile.account.delete.title'),
    ui: 'decline',
    centered: true,
    autoRemoveClick: true,
    handler: () => onDeleteAction(user),
  });
  // The view for activity isn't registered everywhere. Its row is left out then, as it would lead
  // nowhere.
  return hasView('panelSearchUserActivity') ? [activity, performance, deletion] : [performance, deletion];
}

function onDeleteAction({ userCode }: User): void {
  // Runs as the callback of the confirming button; the other button has no callback, so declining
  // sends nothing.
  const deleteAccount = (): void => {
    dispatch({
      controller: 'controllerApp',
      action: 'send',
      url: 'account',
      params: { action: 'deleteAccount', userCode },
      emergency: true,
      wait: text('profile.account.deleting'),
    });
  };
  // A tap beside the box doesn't close it, so the question waits for one of its two buttons.
  dispatch({
    controller: 'controllerInstructions',
    action: 'showMessages',
    defaults: { highlight: 'box', ui: 'decline' },
    messages: {
      title: { text: text('profile.account.delete.title') },
      text: text('profile.account.delete.text'),
      hideOnMaskTap: false,
      buttonConfig: [
        { text: text('yes.delete'), cls: 'alertText', callback: deleteAccount },
        { text: text('no.thanks') },
      ],
    },
  });
}
