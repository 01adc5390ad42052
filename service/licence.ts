/*
 * Keeps the terms of use in four languages, each as a list of plain paragraphs, and joins those of
 * one language into a single piece of HTML. The record is typed by language code, so a code that
 * is added to the protocol doesn't compile until it has a text here. The four lists say the same
 * in the same order: sharing is the users' own affair, what members see, how balances arise, and
 * what deleting an account removes. A change to one paragraph therefore belongs in the other three
 * lists as well.
 */
import type { LanguageCode } from '../src/core/protocol.ts';

/** What users agree to when they sign up, as paragraphs. */
const LICENCE: Record<LanguageCode, string[]> = {
  1: [
    'Korvalta helps people to share things. What you agree on with each other, for example who may use something and who pays for damage, is between you.',
    'The members of an item see what you enter there: your name and picture, bookings, costs, trips, notes and messages. Enter only what you may pass on.',
    'Balances are worked out from what the members enter. Check them before you pay: Korvalta moves no money.',
    'You can delete your account at any time. Your address and your settings are removed then; your name stays on entries that the other members still need.',
  ],
  2: [
    'Korvalta hilft beim Teilen. Was ihr miteinander vereinbart, etwa wer etwas nutzen darf und wer für Schäden aufkommt, ist eure Sache.',
    'Die Mitglieder eines Objekts sehen, was du dort einträgst: deinen Namen und dein Bild, Buchungen, Kosten, Fahrten, Notizen und Nachrichten. Trag nur ein, was du weitergeben darfst.',
    'Salden werden aus den Einträgen der Mitglieder berechnet. Prüft sie, bevor ihr zahlt: Korvalta bewegt kein Geld.',
    'Du kannst dein Konto jederzeit löschen. Deine Adresse und deine Einstellungen werden dann entfernt; dein Name bleibt an Einträgen stehen, die die anderen noch brauchen.',
  ],
  3: [
    'Korvalta aide à partager. Ce dont vous convenez entre vous, par exemple qui peut utiliser quelque chose et qui paie les dégâts, ne regarde que vous.',
    'Les membres d’un objet voient ce que tu y saisis : ton nom et ta photo, les réservations, les frais, les trajets, les notes et les messages. Ne saisis que ce que tu as le droit de transmettre.',
    'Les soldes sont calculés à partir de ce que saisissent les membres. Vérifie-les avant de payer : Korvalta ne transfère pas d’argent.',
    'Tu peux supprimer ton compte à tout moment. Ton adresse et tes réglages sont alors effacés ; ton nom reste sur les entrées dont les autres membres ont encore besoin.',
  ],
  4: [
    'Korvalta ayuda a compartir. Lo que acordéis entre vosotros, por ejemplo quién puede usar algo y quién paga los daños, es cosa vuestra.',
    'Los miembros de un objeto ven lo que anotas en él: tu nombre y tu foto, reservas, gastos, viajes, notas y mensajes. Anota solo lo que puedas transmitir.',
    'Los saldos se calculan con lo que anotan los miembros. Revisadlos antes de pagar: Korvalta no mueve dinero.',
    'Puedes eliminar tu cuenta en cualquier momento. Entonces se borran tu dirección y tus ajustes; tu nombre se queda en las anotaciones que los demás aún necesitan.',
  ],
};

/** As markup. */
export function licence(langCode: LanguageCode): string {
  // The paragraphs go into the markup as they stand, without escaping, so a text with an ampersand
  // or an angle bracket has to contain the entity for it. Joining with an empty string matters, as
  // the default would put a comma between two paragraphs.
  return LICENCE[langCode].map((paragraph) => `<p>${paragraph}</p>`).join('');
}
