import './account/landing.ts';
import './account/web-welcome.ts';
import './core/error-report.ts';
import './base/transitions.ts';
import './core/screen-services.ts';
import './net/controller-app.ts';
import './net/tree.ts';
import './shell/instruction-queue.ts';
import './shell/server-message-boxes.ts';
import './shell/view-controller.ts';
import './shell/view-history.ts';
import './start/start-screen.ts';
import './start/start-up-options.ts';
import { launch } from './start/launch.ts';

// What the landing page needs. What only logged-in users need is listed in start/logged-in.ts, screens in
// start/screens.ts.
launch();
