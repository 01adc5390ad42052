import './account/landing.ts';
import './account/web-welcome.ts';
import './chat/chat-helper.ts';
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
import { registerViewLoader } from './base/views.ts';
import { launch } from './start/launch.ts';

// Screens that aren't needed at the start. Each module registers the screens that stand before it.
registerViewLoader(
  ['panelWelcomeWeb', 'panelAcLogin', 'panelPasswordReset', 'panelPasswordResetAppContainer'],
  () => import('./account/log-in-screen.ts'),
);
registerViewLoader(['panelConfirmation', 'panelConfirmationAppContainer'], () => import('./account/confirmation.ts'));
registerViewLoader(['panelItem'], () => import('./items/item-panel.ts'));
registerViewLoader(['panelItemPreview'], () => import('./items/item-preview-screen.ts'));
registerViewLoader(['panelSheetSelection'], () => import('./shell/row-selection.ts'));
registerViewLoader(['panelSheetUserSelection'], () => import('./shell/user-selection.ts'));

launch();
