import { seconds } from '../database.ts';
import { identify } from '../identity.ts';
import { openPath } from '../path.ts';

/** Which page is used, while that is reported. */
export default openPath('alive', (call) => {
  const { params, service } = call;
  if (service.settings.tracking) {
    service.db.insert('usage', {
      userCode: identify(call)?.user.userCode ?? null,
      type: params.number('type') ?? 0,
      text: params.text('text').slice(0, 500),
      device: params.text('device').slice(0, 100),
      clientVersion: params.text('clientVersion').slice(0, 20),
      createTime: seconds(),
    });
  }
  return { success: true };
});
