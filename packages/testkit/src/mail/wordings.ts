/** What made-up mail is made of. {slots} are filled once for each thread, so that a thread keeps to its matter. */

const words = (text: string) => text.split(' ')

/**
 * Split at each single space, so a name cannot contain one, and a doubled space would add an empty
 * name to the list. Several names have letters outside ASCII, which matters to code that builds an
 * address or a sort key from them.
 */
export const FIRST_NAMES = words(
  'Ana Jonas Priya Mateo Ingrid Wei Fatima Lukas Chiara Tomasz Noor Émilie Sven Aisha Diego Marta Kenji Zoë Oluwaseun Björn Leila Pavel Hannah Ravi Sofia Bence Mei Samuel Željka Amara Henrik Yara Dmitri Clara Omar Niamh Tariq Elif Gustav Rosa',
)

/**
 * The apostrophe in O’Brien is the typographic one, so a search for the straight one misses it.
 * The dotless ı in Yılmaz has no accent to strip: Unicode normalization leaves it as it is.
 */
export const LAST_NAMES = words(
  'Keller Oduya Lindqvist Marchetti Nowak Tanaka Fernández Brandt Haddad Novák Dubois Okonkwo Jensen Rossi Yılmaz Petrov Schäfer Mwangi Castillo O’Brien Kowalska Andersson Iyer Moreau Horvat Sato Weber Silva Larsen Bauer Costa Demir Varga Nguyen Ferreira Holm Ibrahim Krüger Lopez Vogel',
)

/**
 * One word each, because of the split. Juniper is also a project in SLOTS, so a text can name both
 * a company and a project by that word.
 */
export const COMPANIES = words(
  'Northwind Alder Brightwater Castellan Dunmore Eastgate Fjordline Granary Halcyon Ironbridge Juniper Kestrel Larkspur Meridian Nightingale Oakhurst Pemberton Quarry Ridgeway Saltmarsh Tamarind Underhill Verity Westerly Yarrow Zephyr Amberley Bluestone Cobalt Driftwood',
)

/**
 * Random.pick goes by index and length, so a longer list shifts what a seed selects. A draw
 * halfway through these nine gives index 4, Works; with a tenth entry it would give index 5,
 * Consulting.
 */
export const TRADES = ['Logistics', 'Studio', 'Foods', 'Insurance', 'Works', 'Consulting', 'Energy', 'Books', 'Labs']

/**
 * The keys are the slot names as they stand in braces in the texts below. The slots name, sender,
 * number and amount have no list here, so whatever fills a text has to bring those values itself.
 * The entries of thing are written out as an array because words would break floor plan into two.
 */
export const SLOTS = {
  project: words(
    'Harbour Lantern Orchard Compass Meadow Falcon Granite Willow Beacon Summit Cedar Tidal Aurora Copper Juniper Maple',
  ),
  thing: [
    'budget',
    'contract',
    'schedule',
    'floor plan',
    'press release',
    'supplier list',
    'price list',
    'migration plan',
    'audit report',
    'design review',
    'staff rota',
    'insurance renewal',
    'delivery note',
    'product sheet',
    'workshop agenda',
    'maintenance contract',
  ],
  place: ['Lisbon', 'Hamburg', 'Cork', 'Kyoto', 'Gdańsk', 'Toronto', 'Nairobi', 'Turin', 'Aarhus', 'Valencia'],
  day: ['Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday'],
} as const

/**
 * One language's set of texts. Slot names stay the same in each language and must not be
 * translated, or the braces would find no value.
 */
export interface Wording {
  /**
   * A reply may put Re: in front, so a subject has to read well after it too.
   */
  readonly subjects: readonly string[]
  /**
   * A greeting need not have a name slot: Hi all, addresses nobody in particular.
   */
  readonly greetings: readonly string[]
  /**
   * Each entry is complete with its own punctuation and does not lean on a neighbour in the list.
   */
  readonly sentences: readonly string[]
  /**
   * Closings can hold slots as well, as in See you on {day}, so they need filling like the other
   * texts. They end without a comma.
   */
  readonly closings: readonly string[]
  /** Stands before a quoted message. */
  readonly wrote: string
}

/**
 * Takes seven of the ten places in WORDINGS, so an even pick gives English in 70 percent of cases.
 * With Falcon, floor plan and Friday as the values, Draft of the {project} {thing} becomes Draft
 * of the Falcon floor plan. This is the only wording whose wrote line needs a day besides the
 * sender.
 */
export const ENGLISH: Wording = {
  subjects: [
    '{project}: the {thing}',
    'Question about the {thing}',
    '{thing} for {day}',
    'Draft of the {project} {thing}',
    'Visit to {place} on {day}',
    'Can you look at the {thing} before {day}?',
    '{project} kick-off in {place}',
    'Open points, {project}',
    'Numbers for {number}',
    'Your offer {number}',
  ],
  greetings: ['Hi {name},', 'Hello {name},', 'Dear {name},', 'Good morning {name},', '{name},', 'Hi all,'],
  sentences: [
    'I have gone through the {thing} and two things still puzzle me.',
    'Could you send me the latest {thing} by {day}?',
    'The team in {place} needs an answer before they can order anything.',
    'We agreed on {amount} last time, but the new {thing} says something else.',
    'Please have a look at page four, where the {project} costs are listed.',
    'If nobody objects, I will sign the {thing} on {day}.',
    'The train to {place} leaves at 7:42, so I would rather meet the evening before.',
    'I have attached the version with my changes.',
    'Sorry for the late reply, I was travelling and had no signal for most of the week.',
    'The short answer is yes, as long as the {thing} stays below {amount}.',
    'Legal wants one more sentence about liability, nothing that changes the price.',
    'What do you think about moving {project} to the second half of the year?',
    'I spoke with them on the phone, and they can live with either date.',
    'That leaves the question who tells the customer.',
    'Reference {number} is the one they will ask for.',
    'It is not urgent, but it would be good to have it off the table before the holidays.',
    'The supplier confirmed the delivery for {day} morning, between eight and ten.',
    'I would keep the first option: it costs a little more and saves us a month.',
    'Thanks for the quick turnaround, this helps a lot.',
    'Let me know if you need anything else from our side.',
    'We still miss the signed copy, and without it accounting will not release the {amount}.',
    'Nobody has tested this with real data yet, which worries me more than the date.',
    'I can do {day} at three, or any time on the day after.',
    'The figures in the second table do not add up, I think the tax was counted twice.',
    'Just to be sure: does the {thing} include the work in {place}?',
    'They asked for a discount again, and I told them that the price stands.',
    'I will be out of the office from {day}, please write to my colleagues in the meantime.',
    'Attached you find the minutes; correct me where I got something wrong.',
    'As discussed, we split the {project} work in three parts and start with the smallest.',
    'The old {thing} ends this quarter, so we have to decide either way.',
  ],
  closings: ['Best regards', 'Thanks', 'Kind regards', 'Cheers', 'All the best', 'See you on {day}'],
  wrote: 'On {day}, {sender} wrote:',
}

/**
 * Does without the slots thing and day, whose values in SLOTS are English words and would end up
 * in the middle of German sentences. The first sentence starts in lower case, as German does after
 * a greeting that ends in a comma.
 */
const GERMAN: Wording = {
  subjects: ['{project}: Rückfrage zum Angebot', 'Termin in {place}', 'Rechnung {number}', 'Unterlagen für {project}'],
  greetings: ['Hallo {name},', 'Guten Tag {name},', 'Liebe Kolleginnen und Kollegen,'],
  sentences: [
    'vielen Dank für die schnelle Rückmeldung.',
    'Könnten Sie mir die Unterlagen zu {project} bis Ende der Woche schicken?',
    'Die Zahlen auf Seite drei stimmen noch nicht mit dem Angebot überein.',
    'Der Termin in {place} muss leider verschoben werden.',
    'Wir haben uns auf {amount} geeinigt, das sollte so im Vertrag stehen.',
    'Für Rückfragen erreichen Sie mich unter der bekannten Nummer.',
    'Größere Änderungen sind nicht mehr vorgesehen.',
  ],
  closings: ['Mit freundlichen Grüßen', 'Viele Grüße', 'Beste Grüße'],
  wrote: '{sender} schrieb:',
}

/**
 * The space before a colon or question mark is French typography and belongs to the text. The
 * apostrophes are typographic, so they do not end the single-quoted strings. As in German, thing
 * and day are not used.
 */
const FRENCH: Wording = {
  subjects: ['Devis {number}', '{project} : prochaine réunion', 'Déplacement à {place}'],
  greetings: ['Bonjour {name},', 'Cher collègue,'],
  sentences: [
    'Merci pour votre réponse rapide.',
    'Pourriez-vous m’envoyer la dernière version avant la fin de la semaine ?',
    'Le montant de {amount} a été validé hier par la direction.',
    'L’équipe de {place} attend encore votre accord.',
    'La réunion sur {project} est reportée à la semaine prochaine.',
    'N’hésitez pas à m’appeler si quelque chose n’est pas clair.',
  ],
  closings: ['Cordialement', 'Bien à vous', 'À bientôt'],
  wrote: '{sender} a écrit :',
}

/**
 * Japanese puts no spaces between words, so code that wraps or cuts at spaces meets a whole
 * sentence as one word. Sentences end in 。 and not in a full stop. With a single greeting and a
 * single closing, a pick can only return that one.
 */
const JAPANESE: Wording = {
  subjects: ['{project}の件について', '見積書 {number}', '打ち合わせの日程'],
  greetings: ['{name}様'],
  sentences: [
    'いつもお世話になっております。',
    '先日ご相談した{project}の件ですが、資料を添付いたします。',
    '金額は{amount}で問題ございません。',
    '来週の打ち合わせの時間を変更していただけますか。',
    'ご確認のほど、よろしくお願いいたします。',
  ],
  closings: ['よろしくお願いいたします'],
  wrote: '{sender}:',
}

/** English most of the time. */
export const WORDINGS = [ENGLISH, ENGLISH, ENGLISH, ENGLISH, ENGLISH, ENGLISH, ENGLISH, GERMAN, FRENCH, JAPANESE]

/**
 * Kept outside Wording and in English only. Some entries have slots and some have none, so filling
 * must accept a text without braces.
 */
export const HEADLINES = [
  'What changed this month',
  'Five things we learned in {place}',
  'New this season: {project}',
  'From the workshop',
  'Dates for your calendar',
  'A closer look at the {thing}',
  'Readers ask, we answer',
]

/**
 * Also English only. The slot number serves parcels and builds alike, so its value has to make
 * sense in both.
 */
export const NOTICES = [
  'Your parcel {number} arrives on {day}',
  'New sign-in to your account',
  'Reminder: {thing} due on {day}',
  'Build {number} passed',
  '{project}: 3 new comments',
  'Your booking in {place} is confirmed',
]

/** Under the names of those who write for a company. */
export const SMALL_PRINT =
  'This message and any files with it are meant only for the person they are addressed to. If you have received it by mistake, please tell the sender and delete it. Reference {number}, office {place}. Please think of the trees before you print this mail.'
