import './account/landing.ts';
import './account/profile-controller.ts';
import './account/web-welcome.ts';
import './chat/chat-helper.ts';
import './chat/in-app-notification.ts';
import './components/map/map-helper.ts';
import './core/error-report.ts';
import './base/transitions.ts';
import './core/screen-services.ts';
import './items/home-list.ts';
import './net/controller-app.ts';
import './net/tree.ts';
import './shell/instruction-queue.ts';
import './shell/menu-toolbar.ts';
import './shell/server-message-boxes.ts';
import './shell/view-controller.ts';
import './shell/view-history.ts';
import './start/start-screen.ts';
import './start/start-up-options.ts';
import { launch } from './start/launch.ts';

// What the start needs. All other screens are listed in start/screens.ts.
launch();
