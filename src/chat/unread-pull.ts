import { DelayedTask } from '../base/delayed-task.ts';
import { lookup } from '../base/registry.ts';
import { App } from '../core/app.ts';
import { type Conversation, describeConversation } from './conversation.ts';

/**
 * Asks for new messages of an open conversation again and again. Asking tells the service that the user has read what
 * there is.
 */
export class UnreadPull {
  private readonly next = new DelayedTask(() => this.pull());
  private isEnded = false;

  constructor(private readonly getConversation: () => Conversation) {}

  pull(): void {
    const conversation = this.getConversation();
    lookup('TreeStore').synchronize({
      url: 'chatDataUser',
      backgroundRequest: true,
      blockRequests: true,
      params: {
        action: 'pullUnReadMessages',
        ...describeConversation(conversation),
        unReadKeys: JSON.stringify(conversation.getUnReadKeys?.() ?? []),
      },
      callbackFunction: ({ success }) => {
        this.waitForNext();
        if (success) this.markRead();
      },
    });
  }

  /** One interval from now. */
  waitForNext(): void {
    const interval = App.config.synchronizeChatIntervall;
    if (interval && !this.isEnded) this.next.delay(interval);
  }

  private markRead(): void {
    const conversation = this.getConversation();
    if (this.isEnded || !conversation.badges) return;
    conversation.setBadges?.(0);
    lookup('controllerOfflineStore').addUpdate({ data: { type: 'badges', itemCode: conversation.itemCode ?? 0 } });
  }

  end(): void {
    this.isEnded = true;
    this.next.cancel();
  }
}
