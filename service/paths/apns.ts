import { Refused } from '../calls.ts';
import { seconds } from '../database.ts';
import { userPath } from '../path.ts';

/** Registers a phone for notices. It gets them until its user logs out. */
export default userPath(
  'bin/apns',
  ({ params, service: { db }, login }) => {
    const token = params.value('devicetoken');
    if (token === undefined || token.length > 4096 || params.text('task') !== 'register') throw new Refused();
    const os = params.text('os') === 'iOS' ? 'iOS' : 'Android';
    db.run('REPLACE INTO pushDevices VALUES (?, ?, ?, ?)', token, login.loginCode, os, seconds());
    return { success: true };
  },
  'GET',
);
