export interface Mail {
  to: string;
  subject: string;
  text: string;
  /** It only tells what has happened in an item. */
  isNews?: true;
}

export interface SentMail extends Mail {
  time: Date;
}

/** One message in a club makes hundreds of news: they must not push out anybody's code. */
const MOST_NEWS = 100;
const MOST_OTHERS = 1000;

/** Where the mails go, in place of a mail server. They lie in memory only, as some hold codes. */
export class Outbox {
  /** Newest first. */
  readonly mails: SentMail[] = [];

  send(mail: Mail): void {
    this.mails.unshift({ ...mail, time: new Date() });
    const alike = this.mails.filter(({ isNews }) => isNews === mail.isNews);
    if (alike.length > (mail.isNews ? MOST_NEWS : MOST_OTHERS)) this.mails.splice(this.mails.indexOf(alike.at(-1)!), 1);
  }
}
