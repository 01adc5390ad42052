import './core/screen-services.ts';
import './core/error-report.ts';
import './net/controller-app.ts';
import './net/tree.ts';
import './shell/instruction-queue.ts';
import './shell/menu-toolbar.ts';
import './shell/server-message-boxes.ts';
import './shell/view-controller.ts';
import './shell/view-history.ts';
import './start/start-screen.ts';
import { launch } from './start/launch.ts';

launch();
