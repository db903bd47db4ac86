import type { FakeMail } from '../fake-mail.ts'
import { drawing } from './drawing.ts'

const ANA = 'Ana Lindqvist <ana@example.com>'
const TOMAS = 'Tomás Vidal <tomas.vidal@kestrel.example>'
const MIRA = 'Mira Osei <mira.osei@kestrel.example>'

const TURNS = [
  [
    TOMAS,
    'Feb 24, 2026 at 9:12 AM',
    'The floor in hall 2 carries 1.5 t a square metre. Is that enough for the tall racks?',
  ],
  [
    MIRA,
    'Feb 24, 2026 at 10:40 AM',
    'Not for five levels. With four we stay under it, but then we are 180 places short.',
  ],
  [ANA, 'Feb 24, 2026 at 1:05 PM', 'Could hall 3 take the 180? It stands half empty until the summer anyway.'],
  [
    TOMAS,
    'Feb 25, 2026 at 8:31 AM',
    'It could. The door is too low for the big forklift though, so only for light goods.',
  ],
  [MIRA, 'Feb 25, 2026 at 8:58 AM', 'Light goods are exactly what is left over: textiles, packaging, the returns.'],
  [ANA, 'Feb 26, 2026 at 11:20 AM', 'Then let’s do that. Tomás, can you ask for a quote for four levels?'],
  [
    TOMAS,
    'Feb 27, 2026 at 4:47 PM',
    'Here it is: €61,400 with assembly, valid until the 13th. They could start on the 23rd.',
  ],
] as const

/** A conversation in which everybody quotes everything, as mail programs do by themselves. */
export const quotedThread: readonly FakeMail[] = TURNS.map(([from, , words], turn) => ({
  conversationId: 'racks',
  subject: turn === 0 ? 'Racks for hall 2' : 'Re: Racks for hall 2',
  from,
  to: [ANA, TOMAS, MIRA].filter((person) => person !== from),
  folder: from === ANA ? 'sentitems' : 'inbox',
  receivedAt: `2026-02-2${4 + Math.floor(turn / 2)}T1${turn}:00:00Z`,
  html: `<div dir="ltr"><p>${words}</p><div class="gmail_signature"><p>${from.split(' <')[0]}</p></div></div>${quoted(turn)}`,
}))

function quoted(turn: number): string {
  const previous = TURNS[turn - 1]
  if (!previous) return ''
  const [from, when, words] = previous
  const intro = `On ${when} ${from.replace('<', '&lt;').replace('>', '&gt;')} wrote:`
  return `<div class="gmail_quote"><div dir="ltr">${intro}<br></div><blockquote class="gmail_quote" style="margin:0 0 0 .8ex;border-left:1px solid #ccc"><div dir="ltr"><p>${words}</p></div>${quoted(turn - 1)}</blockquote></div>`
}

/** Written on the way, on a phone. */
export const noSubject: FakeMail = {
  subject: '',
  from: '+46 70 555 01 42 <0705550142@mms.example>',
  receivedAt: '2026-03-02T07:51:00Z',
  text: 'Running late, start without me 🚲\n\nSent from my phone',
}

export const withLinks: FakeMail = {
  subject: 'Reading for the trip',
  from: 'Elif Demir <elif@demir.example>',
  receivedAt: '2026-02-28T20:13:45Z',
  text: `Hi Ana,

as promised, what I'd read before we go:

1. The ferry's timetable, <https://ferries.example/west/summer-2026>. It changes on 1 April!
2. Somebody walked the whole coast: https://longwalks.example/journal/2025/09/14/from-the-lighthouse-to-the-old-harbour-in-eleven-days?lang=en&units=metric#packing-list.
3. The hut (no website, just call): +47 55 55 01 99

The map I use is at https://maps.example/s/3fA9. *Download it before you leave*, there is no signal after the first bridge.

Do you still have my small stove?

Elif

-- 
Elif Demir
https://demir.example`,
}

export const rightToLeft: FakeMail = {
  subject: 'موعد تسليم الطلبية رقم 2044',
  from: 'ليلى حداد <layla.haddad@nakheel.example>',
  receivedAt: '2026-03-01T11:30:00Z',
  html: `<html dir="rtl" lang="ar"><body>
<p>السلام عليكم آنا،</p>
<p>وصلت الشحنة رقم <b>2044</b> إلى المستودع صباح اليوم، وهي تحتوي على 12 صندوقًا من طراز <b>Skerry M</b>. نحتاج منك إلى ما يلي قبل يوم الخميس:</p>
<ul><li>تأكيد عنوان التسليم</li><li>نسخة من الفاتورة (PDF)</li><li>اسم الشخص الذي سيستلم البضاعة</li></ul>
<table border="1"><tr><th>الصنف</th><th>الكمية</th><th>السعر</th></tr><tr><td>سترة مطر</td><td>8</td><td>€189.00</td></tr><tr><td>جوارب صوف</td><td>24</td><td>€14.90</td></tr></table>
<p>يمكنك متابعة الشحنة <a href="https://www.nakheel.example/t/2044">من هنا</a>.</p>
<p>مع أطيب التحيات،<br>ليلى حداد</p>
<blockquote type="cite"><p>Dear Layla, has the delivery arrived yet? Best, Ana</p></blockquote>
</body></html>`,
}

const isInk = (x: number, y: number) =>
  (x - 20) ** 2 + (y - 20) ** 2 < 300 || (x > 48 && y > 14 && y < 26 && x % 14 < 9)

/** What an office program makes of a letter: a paragraph for each line, and a logo that was drawn for white paper. */
export const businessLetter: FakeMail = {
  subject: 'AW: Angebot 7731 – Rückfrage',
  from: 'Jonas Brandt <jonas.brandt@kestrel.example>',
  cc: [MIRA],
  receivedAt: '2026-02-26T13:02:19Z',
  html: `<html xmlns:o="urn:schemas-microsoft-com:office:office" xmlns:w="urn:schemas-microsoft-com:office:word"><head><meta name="Generator" content="Word 15">
<!--[if gte mso 9]><xml><o:shapedefaults v:ext="edit" spidmax="1026"/></xml><![endif]-->
<style><!-- p.MsoNormal, li.MsoNormal { margin:0cm; font-size:11.0pt; font-family:"Calibri",sans-serif } --></style></head>
<body lang="DE" link="#0563C1" vlink="#954F72"><div class="WordSection1">
<p class="MsoNormal">Hallo Frau Lindqvist,<o:p></o:p></p><p class="MsoNormal"><o:p>&nbsp;</o:p></p>
<p class="MsoNormal">vielen Dank für das Angebot. Zwei Fragen, bevor ich es weitergeben kann:<o:p></o:p></p><p class="MsoNormal"><o:p>&nbsp;</o:p></p>
<p class="MsoNormal">Ist die Montage in Position 3 <i>einschließlich</i> Anfahrt gerechnet?<o:p></o:p></p>
<p class="MsoNormal">Und bleibt der Preis bis Ende März?<o:p></o:p></p><p class="MsoNormal"><o:p>&nbsp;</o:p></p>
<p class="MsoNormal">Mit freundlichen Grüßen<o:p></o:p></p><p class="MsoNormal">Jonas Brandt<o:p></o:p></p>
<div id="Signature"><p class="MsoNormal"><img width="220" height="40" id="Grafik_1" src="cid:image001.png@01DA7C" alt="Kestrel Logistik"></p>
<p class="MsoNormal"><b>Jonas Brandt</b> | Einkauf<br>Kestrel Logistik GmbH<br>Hafenstraße 9, 20457 Hamburg<br><a href="https://www.kestrel.example/">www.kestrel.example</a></p>
<p class="MsoNormal" style="font-size:7.5pt">Diese E-Mail enthält vertrauliche Informationen. Wenn Sie nicht der richtige Adressat sind, informieren Sie bitte sofort den Absender und löschen Sie diese Mail.</p></div>
</div></body></html>`,
  attachments: [
    {
      name: 'image001.png',
      contentType: 'image/png',
      contentId: 'image001.png@01DA7C',
      content: drawing(220, 40, (x, y) => (isInk(x, y) ? [16, 42, 67, 255] : [0, 0, 0, 0])),
    },
    { name: 'Angebot 7731.txt', contentType: 'text/plain', content: 'Position 3: Montage, 2 Tage, 1.480,00 EUR' },
  ],
}

const sea = (height: number) => (x: number, y: number) => {
  const isSky = y < height / 2
  return [isSky ? 240 - y : 20 + (x % 40), isSky ? 150 + y / 3 : 90, isSky ? 110 + y / 2 : 130 - y / 6, 255] as const
}

export const photos: FakeMail = {
  subject: 'Two from the pier',
  from: 'Elif Demir <elif@demir.example>',
  receivedAt: '2026-02-22T19:45:10Z',
  html: `<html><body style="overflow-wrap: break-word; -webkit-nbsp-mode: space;">It cleared up after you left!<br><br><img id="a" src="cid:pier-1@demir.example" alt=""><br><br>And ten minutes later:<br><br><img src="cid:pier-2@demir.example" alt="The pier at dusk"><br><br>See you on Sunday<br></body></html>`,
  attachments: [
    {
      name: 'pier-1.png',
      contentType: 'image/png',
      contentId: 'pier-1@demir.example',
      content: drawing(900, 300, sea(300)),
    },
    {
      name: 'pier-2.png',
      contentType: 'image/png',
      contentId: 'pier-2@demir.example',
      content: drawing(240, 420, sea(420)),
    },
  ],
}

/** Answers between the lines, as on a mailing list. */
export const answersBetween: FakeMail = {
  subject: 'Re: [harbour-dev] Time zones in the tide tables',
  from: 'Kofi Mensah <kofi@mensah.example>',
  receivedAt: '2026-02-25T22:17:29Z',
  text: `On 25/02/2026 16:40, Ana Lindqvist wrote:
> The tables come in local time without saying so. In the night when the
> clocks change one tide is there twice, and in spring one is missing.

Confirmed. I can reproduce it with the table of 2025-10-26.

> Should we ask the office for UTC, or guess?

Ask. Until they answer I'd do this:

    const first = tides.find((tide) => tide.time === time)
    const isRepeated = tides.indexOf(first) !== tides.lastIndexOf(first)

> Ana

Kofi
_______________________________________________
harbour-dev mailing list
https://lists.harbour.example/listinfo/harbour-dev`,
}

export const forwarded: FakeMail = {
  subject: 'Fwd: Lease, signed copy',
  from: 'Mira Osei <mira.osei@kestrel.example>',
  receivedAt: '2026-02-20T09:09:09Z',
  html: `<div dir="ltr">Ana, this is the one to keep. Page 7 has the new dates.<br><br><div class="gmail_quote"><div dir="ltr" class="gmail_attr">---------- Forwarded message ---------<br>From: <b class="gmail_sendername">Westbrook Estates</b> <span dir="auto">&lt;<a href="mailto:lease@westbrook.example">lease@westbrook.example</a>&gt;</span><br>Date: Thu, Feb 19, 2026 at 5:02 PM<br>Subject: Lease, signed copy<br>To: Mira Osei &lt;<a href="mailto:mira.osei@kestrel.example">mira.osei@kestrel.example</a>&gt;<br></div><br><br><div>Dear Ms Osei,<br><br>please find attached the lease for hall 3 with both signatures, and the plan of the yard.<br><br>Kind regards<br>Westbrook Estates</div></div></div>`,
  attachments: [
    { name: 'Lease hall 3 (signed, 2026-02-19).pdf', contentType: 'application/pdf', content: '%PDF-1.4' },
    {
      name: 'Plan_of_the_yard_with_all_gates_parking_spaces_and_the_agreed_right_of_way_for_the_neighbour_in_number_14_final_FINAL(2).dwg',
      content: 'AC1032',
    },
  ],
}

export const minutes: FakeMail = {
  subject: 'Minutes, 24 February',
  from: TOMAS,
  receivedAt: '2026-02-24T17:30:00Z',
  html: `<div><h1>Minutes, 24 February</h1><p><em>Ana, Mira, Tomás. Jonas was on the road.</em></p>
<h2>Decided</h2><ol><li>We move in on <strong>Monday, 23 March</strong>.</li><li>Hall 2 gets racks with four levels.<ul><li>Mira orders them</li><li>Tomás measures the door</li></ul></li><li>The old lease ends on 30 April, whatever happens.</li></ol>
<h2>Still open</h2><h4>Insurance</h4><p>The insurer wants a photo of every sprinkler. Nobody knows how many there are.</p><h4>Name of the hall</h4><p>“Hall 2” won the vote against “Fjord”, 2 : 1. <strong>Ana asks for a recount.</strong></p>
<hr><p>Next time: 3 March, 10:00, <a href="https://meet.kestrel.example/j/88120"><i>same link</i></a>.</p></div>`,
}

export const japanese: FakeMail = {
  subject: '打ち合わせのお願い',
  from: '佐藤 健 <sato@minato-print.example>',
  receivedAt: '2026-03-02T01:15:00Z',
  text: `リンドクヴィスト様

いつもお世話になっております。みなと印刷の佐藤です。

新しいパンフレットの件で、来週30分ほどお時間をいただけますでしょうか。候補は次のとおりです。

・3月10日（火）10:00〜10:30
・3月11日（水）15:00〜15:30

色校正は先に郵送いたします。ご確認のほど、よろしくお願いいたします 🙇

佐藤 健
みなと印刷株式会社`,
}

/** The copier in the corridor. */
export const scan: FakeMail = {
  subject: 'Scan from MFP-3',
  from: 'mfp-3@kestrel.example',
  receivedAt: '2026-02-23T14:00:07Z',
  html: '<html><body>&nbsp;</body></html>',
  attachments: [{ name: 'SCN_0231.pdf', contentType: 'application/pdf', content: '%PDF-1.4' }],
}
