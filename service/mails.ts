/*
 * Holds the wording of the service's mails in four languages and fills in what differs from mail
 * to mail. Each kind of mail has a table by language code, and writeMail picks one entry by kind
 * and language. It then replaces the numbered placeholders with the caller's values, by position.
 * The result is a finished mail that the caller still has to send. As the tables are typed as full
 * records, the type checker rejects one that lacks a language.
 */
import type { LanguageCode } from '../src/core/protocol.ts';
import type { Mail } from './outbox.ts';

/**
 * The wording of one mail in one language. Both parts are filled from the same values, so a
 * placeholder means the same in the subject as in the text.
 */
interface MailTexts {
  /**
   * May consist of a placeholder alone, as in the news, where the caller's title becomes the whole
   * subject.
   */
  subject: string;
  /**
   * Plain text, in which \n breaks the lines. The news keep their message in front of the first
   * break, with the links behind it.
   */
  text: string;
}

/** By language. {0} is the code. */
const signUp: Record<LanguageCode, MailTexts> = {
  1: { subject: 'Your code for Korvalta', text: 'Welcome to Korvalta! Your code is {0}. It is valid for a day.' },
  2: { subject: 'Dein Code für Korvalta', text: 'Willkommen bei Korvalta! Dein Code ist {0}. Er gilt einen Tag lang.' },
  3: { subject: 'Ton code pour Korvalta', text: 'Bienvenue sur Korvalta ! Ton code est {0}. Il est valable un jour.' },
  4: { subject: 'Tu código para Korvalta', text: '¡Te damos la bienvenida a Korvalta! Tu código es {0}. Vale un día.' },
};

/**
 * {0} is the code, as in the mail for a sign-up, so both kinds take a single value.
 */
const newPassword: Record<LanguageCode, MailTexts> = {
  1: {
    subject: 'A new password for Korvalta',
    text: 'Somebody wants to set a new password for your account. If it was you, your code is {0}. If not, do nothing and give the code to nobody: your password stays as it is.',
  },
  2: {
    subject: 'Ein neues Passwort für Korvalta',
    text: 'Jemand möchte ein neues Passwort für dein Konto setzen. Wenn du das bist, ist dein Code {0}. Wenn nicht, tu nichts und gib den Code niemandem: Dein Passwort bleibt, wie es ist.',
  },
  3: {
    subject: 'Un nouveau mot de passe pour Korvalta',
    text: 'Quelqu’un veut choisir un nouveau mot de passe pour ton compte. Si c’est toi, ton code est {0}. Sinon, ne fais rien et ne donne le code à personne : ton mot de passe reste le même.',
  },
  4: {
    subject: 'Una contraseña nueva para Korvalta',
    text: 'Alguien quiere poner una contraseña nueva a tu cuenta. Si eres tú, tu código es {0}. Si no, no hagas nada y no des el código a nadie: tu contraseña sigue igual.',
  },
};

/**
 * Without placeholders: this mail needs no values, and any that were passed would be ignored.
 */
const passwordChanged: Record<LanguageCode, MailTexts> = {
  1: {
    subject: 'Your password has been changed',
    text: 'Your account at Korvalta has a new password. If you did not change it, set another one now through “Forgot your password?”.',
  },
  2: {
    subject: 'Dein Passwort wurde geändert',
    text: 'Dein Konto bei Korvalta hat ein neues Passwort. Wenn du es nicht geändert hast, setze jetzt über „Passwort vergessen?“ ein anderes.',
  },
  3: {
    subject: 'Ton mot de passe a été modifié',
    text: 'Ton compte Korvalta a un nouveau mot de passe. Si ce n’est pas toi qui l’as changé, choisis-en un autre maintenant avec « Mot de passe oublié ? ».',
  },
  4: {
    subject: 'Tu contraseña ha cambiado',
    text: 'Tu cuenta de Korvalta tiene una contraseña nueva. Si no la has cambiado tú, pon otra ahora con «¿Has olvidado tu contraseña?».',
  },
};

/** {0} is who invites, {1} the item and {2} where Korvalta is. */
const invitation: Record<LanguageCode, MailTexts> = {
  1: {
    subject: '{0} shares “{1}” with you',
    text: 'Hello! {0} would like to share “{1}” with you on Korvalta: book it, split the costs and talk about it. Sign up with this e-mail address and you will find the invitation there: {2}',
  },
  2: {
    subject: '{0} teilt „{1}“ mit dir',
    text: 'Hallo! {0} möchte „{1}“ auf Korvalta mit dir teilen: buchen, Kosten aufteilen und darüber reden. Registriere dich mit dieser E-Mail-Adresse, dann findest du dort die Einladung: {2}',
  },
  3: {
    subject: '{0} partage « {1} » avec toi',
    text: 'Bonjour ! {0} aimerait partager « {1} » avec toi sur Korvalta : réserver, répartir les frais et en parler. Inscris-toi avec cette adresse e-mail et tu y trouveras l’invitation : {2}',
  },
  4: {
    subject: '{0} comparte «{1}» contigo',
    text: '¡Hola! A {0} le gustaría compartir «{1}» contigo en Korvalta: reservarlo, repartir los gastos y hablar de ello. Regístrate con esta dirección de correo y encontrarás allí la invitación: {2}',
  },
};

/** {0} is who has added somebody, {1} the group and {2} where Korvalta is. */
const groupInvitation: Record<LanguageCode, MailTexts> = {
  1: {
    subject: '{0} has added you to “{1}”',
    text: 'Hello! {0} has added you to the group “{1}” on Korvalta, to share things: book them, split the costs and talk about them. Sign up with this e-mail address and you will find everything there that the group shares: {2}',
  },
  2: {
    subject: '{0} hat dich in „{1}“ aufgenommen',
    text: 'Hallo! {0} hat dich auf Korvalta in die Gruppe „{1}“ aufgenommen, um Dinge zu teilen: buchen, Kosten aufteilen und darüber reden. Registriere dich mit dieser E-Mail-Adresse, dann findest du dort alles, was die Gruppe teilt: {2}',
  },
  3: {
    subject: '{0} t’accueille dans « {1} »',
    text: 'Bonjour ! {0} t’accueille dans le groupe « {1} » sur Korvalta, pour partager des objets : les réserver, répartir les frais et en parler. Inscris-toi avec cette adresse e-mail et tu y trouveras tout ce que le groupe partage : {2}',
  },
  4: {
    subject: '{0} te ha añadido a «{1}»',
    text: '¡Hola! {0} te ha añadido al grupo «{1}» en Korvalta para compartir cosas: reservarlas, repartir los gastos y hablar de ellas. Regístrate con esta dirección de correo y encontrarás allí todo lo que comparte el grupo: {2}',
  },
};

/** {0} and {1} tell what has happened in an item, {2} leads to it, {3} to where such mails are switched off. */
const news: Record<LanguageCode, MailTexts> = {
  1: { subject: '{0}', text: '{1}\n\nSee more: {2}\nNo more e-mails like this: {3}' },
  2: { subject: '{0}', text: '{1}\n\nMehr dazu: {2}\nKeine solchen E-Mails mehr: {3}' },
  3: { subject: '{0}', text: '{1}\n\nEn savoir plus : {2}\nNe plus recevoir ces e-mails : {3}' },
  4: { subject: '{0}', text: '{1}\n\nVer más: {2}\nNo recibir más correos como este: {3}' },
};

/** {0} is the item, {1} the reason with room below it, or nothing, and {2} leads to the item. */
const declined: Record<LanguageCode, MailTexts> = {
  1: {
    subject: '“{0}” was not approved',
    text: 'We have looked at “{0}”, and others cannot find it for now.\n\n{1}Change your item and we will look at it again, or make it private and go on using it: {2}',
  },
  2: {
    subject: '„{0}“ wurde nicht freigegeben',
    text: 'Wir haben uns „{0}“ angesehen, und andere können es vorerst nicht finden.\n\n{1}Ändere dein Objekt, dann sehen wir es uns noch einmal an, oder stell es auf privat und nutze es weiter: {2}',
  },
  3: {
    subject: '« {0} » n’a pas été validé',
    text: 'Nous avons regardé « {0} » et, pour l’instant, les autres ne peuvent pas le trouver.\n\n{1}Modifie ton objet et nous le regarderons à nouveau, ou rends-le privé et continue à l’utiliser : {2}',
  },
  4: {
    subject: '«{0}» no se ha aprobado',
    text: 'Hemos revisado «{0}» y, por ahora, los demás no pueden encontrarlo.\n\n{1}Cambia tu objeto y lo revisaremos de nuevo, o hazlo privado y sigue usándolo: {2}',
  },
};

/**
 * The names here are the kinds that writeMail accepts, since its first parameter is typed by these
 * keys. A new table can't be used before it is listed, and renaming a table renames its kind for
 * all callers.
 */
const mails = { signUp, newPassword, passwordChanged, invitation, groupInvitation, news, declined };

/**
 * The order of the values has to match the numbers in the table, which no type checks. For
 * example, 'invitation' in language 1 with the values Mia, Van and an address gives the subject
 * “Mia shares “Van” with you”, and the address, being {2}, ends the text.
 */
export function writeMail(kind: keyof typeof mails, to: string, langCode: LanguageCode, ...values: string[]): Mail {
  // A placeholder has one digit, so {0} to {9} work and {10} would stay as it is. A missing value
  // leaves nothing behind instead of “undefined”. The replacement is a function so that a “$&” in
  // a name or message is kept literally, where a replacement string would interpret it. The text
  // is gone through once: a value that itself contains “{1}” is not filled again.
  const fill = (text: string): string => text.replace(/\{(\d)\}/g, (_, index) => values[index] ?? '');
  // The language has to be one of the table's codes, or there is nothing to take apart and this
  // throws. Callers with a stored code have to settle on a known one first, as the news mails do
  // by falling back to 1.
  const { subject, text } = mails[kind][langCode];
  // The recipient is passed on as given, without filling. Each call returns a new object, to which
  // a caller may add fields of its own.
  return { to, subject: fill(subject), text: fill(text) };
}
