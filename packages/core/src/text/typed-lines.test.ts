import { expect, test } from 'vitest'
import { readHtml } from './html-text.ts'
import { allSpans } from './rich-message-blocks.ts'

const OUTLOOK = 'class="elementToProof" style="font-family: Aptos, Calibri; font-size: 12pt"'

test.each([
  [
    'Gmail',
    `<div dir="ltr">Hi Bea,<div><br></div><div>Friday works.</div><div>I bring the samples.<br></div><div><br></div><div>Ana</div><div><div><br></div><span class="gmail_signature_prefix">-- </span><br><div dir="ltr" class="gmail_signature"><div dir="ltr"><div><b>Ana Keller</b></div><div>Kestrel Ltd</div></div></div></div></div><br><div class="gmail_quote"><div dir="ltr" class="gmail_attr">On Tue, Mar 3, 2026, Bea wrote:<br></div><blockquote class="gmail_quote" style="margin:0px 0px 0px 0.8ex"><div dir="ltr"><div class="gmail_default">Friday?</div><div class="gmail_default">Or Monday?</div></div></blockquote></div>`,
    'Hi Bea,|Friday works.\nI bring the samples.|Ana|--|*Ana Keller*\nKestrel Ltd|On Tue, Mar 3, 2026, Bea wrote:|> Friday?\n> Or Monday?',
  ],
  [
    'Apple Mail',
    `<html><body style="overflow-wrap: break-word;" class="">Hi Bea,<div class=""><br class=""></div><div class="">the plan is attached.</div><div class="">See page 3.<br class=""><div class="">\n<div style="margin: 0cm 0cm 0.0001pt;">Ana Keller</div><p style="margin: 0px; font-stretch: normal;">Kestrel Ltd</p>\n</div><div><br class=""><blockquote type="cite" class=""><div>On 3 Mar 2026, Bea wrote:</div><br class="Apple-interchange-newline"><div>Is there a plan?</div></blockquote></div><br class=""></div></body></html>`,
    'Hi Bea,|the plan is attached.\nSee page 3.\nAna Keller\nKestrel Ltd|> On 3 Mar 2026, Bea wrote:\n>\n> Is there a plan?',
  ],
  [
    'Outlook on the web',
    `<body dir="ltr"><div ${OUTLOOK}>Hi Bea,</div><div ${OUTLOOK}><br></div><div ${OUTLOOK}>the invoice is paid.</div><div ${OUTLOOK}>Number 4711.</div><div id="Signature" class="elementToProof"><p style="margin: 0cm">Ana Keller</p><p style="margin-top:0; margin-bottom:0">Kestrel Ltd</p></div><div id="appendonsend"></div><hr><div id="divRplyFwdMsg" dir="ltr"><font><b>From:</b> Bea<br><b>Subject:</b> Invoice</font><div>&nbsp;</div></div><div>Is it paid?</div></body>`,
    'Hi Bea,|the invoice is paid.\nNumber 4711.|Ana Keller\nKestrel Ltd|*From:* Bea\n*Subject:* Invoice|Is it paid?',
  ],
  [
    'Outlook on the desktop',
    `<div class=WordSection1><p class=MsoNormal>Hi Bea,<o:p></o:p></p><p class=MsoNormal><o:p>&nbsp;</o:p></p><p class=MsoNormal>it is paid.<o:p></o:p></p><p class=MsoNormal style='margin-bottom:12.0pt'>Number 4711.<o:p></o:p></p><p class=MsoNormal><b>Ana Keller</b><o:p></o:p></p><p class=MsoNormal>Kestrel Ltd<o:p></o:p></p><div style='border:none;border-top:solid #E1E1E1 1.0pt;padding:3.0pt 0cm 0cm 0cm'><p class=MsoNormal><b>From:</b> Bea<o:p></o:p></p></div></div>`,
    'Hi Bea,|it is paid.|Number 4711.|*Ana Keller*\nKestrel Ltd|*From:* Bea',
  ],
  [
    'a text editor, within a mark that is none',
    '<b style="font-weight:normal"><p style="margin-top:0pt;margin-bottom:0pt">One</p><p style="margin:0pt">two</p><br><p>Three</p><p>Four</p></b>',
    'One\ntwo|Three|Four',
  ],
  [
    'a newsletter of boxes and columns',
    '<div style="padding:20px">Kestrel News</div><div style="display:inline-block;width:50%">Kettles are back.</div><div style="display: inline-block">Mugs are gone.</div><div style="float:left">Left</div><div style="float:right">Right</div><div class="card">A card</div><div class="card">Another</div><div style="height:20px"></div><div style="margin:0 auto">© Kestrel</div><div>Berlin</div>',
    'Kestrel News|Kettles are back.|Mugs are gone.|Left|Right|A card|Another|© Kestrel\nBerlin',
  ],
  [
    'paragraphs that a table only puts in their place',
    '<table><tr><td><p>Hi Ana,</p><p>your code is 12.</p></td></tr></table><table><tr><td><p>Kettle</p><p>1.7 l</p></td><td>39</td></tr></table>',
    'Hi Ana,|your code is 12.|Kettle\n1.7 l\n39',
  ],
  [
    'columns of paragraphs',
    '<table><tr><td><table><tr><td><p>News</p><p>Kettles are back.</p></td></tr></table></td><td><p>Offers</p><p>Mugs</p></td></tr></table>',
    'News|Kettles are back.|Offers|Mugs',
  ],
])('lines stay lines, and paragraphs stay apart, as written by %s', (_, html, text) => {
  expect(readHtml(html).text.split('\n\n')).toEqual(text.split('|'))
})

test('a picture between lines keeps its place', () => {
  const { text, rich } = readHtml('<div>Look:</div><div><img src="cid:a"><br></div><div>Broken.</div><div>Ana</div>')
  expect(text).toBe('Look:\n\nBroken.\nAna')
  expect([...allSpans(rich?.blocks ?? [])]).toMatchObject([
    { text: 'Look:\n' },
    { contentId: 'a' },
    { text: '\nBroken.\nAna' },
  ])
})
