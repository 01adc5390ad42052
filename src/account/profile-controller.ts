import { dispatch, lookup, register } from '../base/registry.ts';
import { type FileEntry, uploadPictures } from '../components/pictures/file-upload.ts';
import { App } from '../core/app.ts';
import { isPreviewAccount, tellPreview } from '../core/demo-guard.ts';
import { tellFailure } from '../core/failures.ts';
import { logError } from '../core/log.ts';
import { text } from '../core/texts.ts';
import type { ClientAnswer } from '../net/request.ts';
import type { Panel } from '../toolkit/panel.ts';

declare module '../base/registry.ts' {
  interface Controllers {
    controllerProfile: typeof profile;
  }
}

export interface ProfileData {
  /** Only a name that is another one is sent. */
  name?: string;
  hasChanges: boolean;
}

type Callback = (success: boolean, isPictureSaved?: boolean) => void;

export interface ProfileSaving {
  data: ProfileData;
  files?: FileEntry[];
  /** Is covered meanwhile. */
  view: Panel;
  /** Runs as soon as the service has it. A picture that couldn't be sent doesn't keep the name from being saved. */
  onStored: (isPictureSaved: boolean) => void;
  /** Runs when the tree has it, too. */
  callback: Callback;
}

/** Saves what users change about themselves. */
const profile = {
  async save({ data, files, view, onStored, callback }: ProfileSaving): Promise<void> {
    if (isPreviewAccount()) {
      tellPreview();
      callback(false);
      return;
    }
    showWait(view, text('saving'));
    const answer = data.hasChanges ? await sendName(data, files !== undefined) : { success: true };
    if (!answer.success) {
      logError('Saving profile data failed: ', answer);
      hideWait(view);
      tellFailure(answer, { tryAgain: text('general.server.error.text') });
      callback(false);
      return;
    }
    if (files) showWait(view, text('uploading.picture'));
    const isPictureSaved = files === undefined || (await sendPictures(files));
    onStored(isPictureSaved);
    profile.afterSave({ view, callback: () => callback(true, isPictureSaved) });
  },

  /** Fetches what has changed, so that the new name and picture are seen everywhere. */
  afterSave({ view, callback }: { view: Panel; callback: Callback }): void {
    lookup('TreeStore').synchronize({ url: 'treeData', callbackFunction: () => callback(true) });
    hideWait(view);
  },

  /** One of the user's own settings. Without a value, the client decides by itself again. */
  setConfig({
    params,
  }: {
    params: { config: string; value?: unknown; callback?: (answer: ClientAnswer) => void };
  }): void {
    const { config, value, callback } = params;
    lookup('TreeStore').synchronize({
      url: 'userData',
      params: { action: 'config', config, value },
      callbackFunction: callback,
    });
  },
};

async function sendName(data: ProfileData, hasPicture: boolean): Promise<ClientAnswer> {
  const answer = await new Promise<ClientAnswer>((callbackFunction) =>
    dispatch({
      controller: 'controllerApp',
      action: 'send',
      url: 'userData',
      params: { action: 'insert', ...data, hasPicture },
      callbackFunction,
    }),
  );
  const { userConfig, myUserCode } = App.config;
  if (answer.success && userConfig && data.name !== undefined) {
    userConfig.name = data.name;
    const user = lookup('TreeStore').getUser(myUserCode);
    if (user) user.name = data.name;
  }
  return answer;
}

function sendPictures(files: FileEntry[]): Promise<boolean> {
  return new Promise((callback) => uploadPictures({ url: 'userData', filesToUpload: { files }, callback }));
}

function showWait(target: Panel, waitText: string): void {
  dispatch({ controller: 'controllerApp', action: 'showWait', wait: { target, text: waitText } });
}

function hideWait(target: Panel): void {
  dispatch({ controller: 'controllerApp', action: 'hideWait', target });
}

register('controllerProfile', profile);
