// biome-ignore lint/style/noRestrictedImports: what the one half writes the other reads, so they are tested together
import { htmlToText } from '@tolvane/core/text/html-text.ts'
import { expect, test } from 'vitest'
import type { MessageBlock } from './message-block-types.ts'
import { messageBlocks } from './message-blocks.ts'
import { messageBody } from './message-body.ts'
import { messageSpans } from './message-spans.ts'

test.each([
  [
    'a newsletter',
    `<!DOCTYPE html><html><head><title>March</title><style>.a > b { color: red }</style></head><body>
    <div style="display:none;max-height:0">Seeds and sun&nbsp;&zwnj;&nbsp;&zwnj;</div>
    <table width="100%"><tr><td align="center"><table width="600">
      <tr><td><a href="https://garden.example/"><img src="https://garden.example/a.png" alt="Garden Shop"></a></td></tr>
      <tr><td><h1>Spring starts in the shed</h1>
        <p>Clean the pots, sharpen the shears and sow the first
           tomatoes on the window sill.</p>
        <p><b>Until Sunday: </b>20% off all seeds.</p></td></tr>
      <tr><td><a href="https://garden.example/sale?a=1&amp;b=2" class="btn"><span>Shop the sale</span></a></td></tr>
      <tr><td style="font-size:0.8em">&copy; 2026 Garden Shop &middot;
        <a href="https://garden.example/bye">Unsubscribe</a></td></tr>
    </table></td></tr></table><img src="https://track.example/open.gif" width="1"></body></html>`,
    `[Garden Shop] https://garden.example/
heading: Spring starts in the shed
text: Clean the pots, sharpen the shears and sow the first tomatoes on the window sill.
text: **Until Sunday:** 20% off all seeds.
[Shop the sale] https://garden.example/sale?a=1&b=2
small text: © 2026 Garden Shop · Unsubscribe ( <https://garden.example/bye> )`,
  ],
  [
    'a receipt',
    `<div><h2>Thanks for your order, Ana</h2><p>Order <strong>#10442</strong> is confirmed.</p>
    <table><tr><td>Kettle, 1.7 l</td><td>&euro;39.90</td></tr></table>
    <table><tr><td>Subtotal:</td><td>&euro;39.90</td></tr><tr><td>Shipping:</td><td>&euro;4.50</td></tr></table>
    <p><a href="https://shop.example/orders/10442">View your order</a></p>
    <p>Questions? Write to <a href="mailto:help@shop.example">help@shop.example</a>.</p></div>`,
    `text: Thanks for your order, Ana
text: Order **#10442** is confirmed.
text: Kettle, 1.7 l
€39.90
Subtotal = €39.90
Shipping = €4.50
[View your order] https://shop.example/orders/10442
text: Questions? Write to help@shop.example.`,
  ],
  [
    'an invitation',
    `<p>Jonas Weber has invited you.</p><h3>Budget review 2026</h3>
    <table><tbody><tr><td>When:</td><td>Thursday, March 12, 10:00 – 11:00</td></tr>
    <tr><td>Organizer:</td><td>Jonas &lt;jonas@example.com&gt;</td></tr></tbody></table>
    <ol><li>Figures</li><li>Open positions<ul><li>Design</li></ul></li></ol>
    <p><a href="https://meet.example/abc">Join the meeting</a></p>`,
    `text: Jonas Weber has invited you.
heading: Budget review 2026
When = Thursday, March 12, 10:00 – 11:00
Organizer = Jonas <jonas@example.com>
text: 1. Figures
2. Open positions
• Design
[Join the meeting] https://meet.example/abc`,
  ],
  [
    'a parcel',
    `<p>Your parcel is on its way.</p><p>***************</p><p><a href="https://t.example/1">Track</a></p>
    <p><a href="https://t.example/2">Change address</a></p><p><a href="https://t.example/3">Get help</a></p>`,
    `text: Your parcel is on its way.
────
[Track] [Change address] [Get help]`,
  ],
  [
    'a new password',
    `<center><p>Hi Ana,</p><p>Someone asked for a new password. If it was you, use the button.</p>
    <table><tr><td><a href="https://app.example/reset/0123456789">Reset password</a></td></tr></table>
    <p>Or copy this address:<br>https://app.example/reset/0123456789?next=%2Fhome%2Faccount</p><hr>
    <p>You received this email because you have an account.</p></center>`,
    `text: Hi Ana,
text: Someone asked for a new password. If it was you, use the button.
[Reset password] https://app.example/reset/0123456789
Or copy this address = <app.example/reset/0123456789…>
small text: You received this email because you have an account.`,
  ],
  [
    'a thread',
    `<div dir="ltr">Works for me.<div><br></div><div>Ana</div></div><br><div class="gmail_quote"><div>On Tue, Mar 3, 2026
    at 4:12 PM Jonas &lt;<a href="mailto:jonas@example.com">jonas@example.com</a>&gt; wrote:<br></div>
    <blockquote style="margin:0 0 0 .8ex"><div>Hi Ana,<br><br>could we move it to Friday?<br><br>Best,<br>Jonas</div>
    <blockquote type="cite"><p>When shall we meet?</p></blockquote></blockquote></div>`,
    `text: Works for me.
text: Ana
text: On Tue, Mar 3, 2026 at 4:12 PM Jonas <jonas@example.com> wrote:
quote: Hi Ana,

could we move it to Friday?

Best,
Jonas

> When shall we meet?`,
  ],
  [
    'minutes from a word processor',
    `<html xmlns:o="urn:x"><head><style><!-- p.Normal {margin:0cm} --></style></head><body lang=EN-GB>
    <p class=Normal>Please find attached
    the   minutes.<o:p></o:p></p><p class=Normal><o:p>&nbsp;</o:p></p>
    <ul type=disc><li class=Item>First point<o:p></o:p></li><li><p>Second point</p></li></ul>
    <p class=Normal><b>Marta Ruiz</b><br>Office Manager</p></body></html>`,
    `text: Please find attached the minutes.
• First point
• Second point
text: **Marta Ruiz**
Office Manager`,
  ],
  [
    'text from right to left',
    `<html dir="rtl"><body><p>שלום דנה,</p><p>הפגישה <b>מחר</b> בשעה 10:30.</p>
    <p><a href="https://meet.example/x">לחצי כאן</a></p><p>مرحبا، شكراً لك.</p></body></html>`,
    `text: שלום דנה,
text: הפגישה **מחר** בשעה 10:30.
[לחצי כאן] https://meet.example/x
text: مرحبا، شكراً لك.`,
  ],
])('a reader sees what the HTML showed: %s', (_name, html, seen) => {
  expect(drawn(htmlToText(html))).toBe(seen)
})

test('a plain mail stays as it was written', () => {
  const mail = `Hi Ana,

the draft is at https://docs.example/d/1234567890/edit?usp=sharing#h.1 (see <https://docs.example/help>).

- budget
- dates

> Is there a draft?
> Jonas

Kim`
  expect(drawn(mail)).toBe(`text: Hi Ana,
text: the draft is at <docs.example/d/1234567890/edit…> (see <https://docs.example/help>).
• budget
• dates
quote: Is there a draft?
Jonas
text: Kim`)
})

/** The message as the reader lays it out: stress between double asterisks, links and buttons by what they show. */
function drawn(bodyText: string): string {
  return messageBlocks(messageBody({ bodyText, preview: null }).text)
    .map((block) => `${block.footer ? 'small ' : ''}${drawnBlock(block)}`)
    .join('\n')
}

function drawnBlock(block: MessageBlock): string {
  switch (block.kind) {
    case 'fields':
      return block.fields.map(({ label, value }) => `${label} = ${drawnText(value)}`).join('\n')
    case 'list':
      return block.items.map((item) => `• ${drawnText(item)}`).join('\n')
    case 'links':
      return block.links.map(({ text }) => `[${text}]`).join(' ')
    case 'action':
      return `[${block.text}] ${block.href}`
    case 'rule':
      return '────'
    default:
      return `${block.kind}: ${drawnText(block.text)}`
  }
}

function drawnText(text: string): string {
  return messageSpans(text)
    .map((span) => ('href' in span ? `<${span.label}>` : span.bold ? `**${span.text}**` : span.text))
    .join('')
}
