export interface Mail {
  to: string;
  subject: string;
  text: string;
}

export interface SentMail extends Mail {
  time: Date;
}

/** Where the mails go, in place of a mail server. They lie in memory only, as some hold codes. */
export class Outbox {
  /** Newest first. */
  readonly mails: SentMail[] = [];

  send(mail: Mail): void {
    this.mails.unshift({ ...mail, time: new Date() });
    this.mails.length = Math.min(this.mails.length, 100);
  }
}
