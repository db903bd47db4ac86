import type { FakeMail } from '../fake-mail.ts'

export const bounce: FakeMail = {
  subject: 'Undelivered Mail Returned to Sender',
  from: 'Mail Delivery System <MAILER-DAEMON@mx1.example.com>',
  receivedAt: '2026-02-21T03:12:44Z',
  text: `This is the mail system at host mx1.example.com.

I'm sorry to have to inform you that your message could not
be delivered to one or more recipients. It's attached below.

For further assistance, please send mail to postmaster.

<sales@old-harbour.example>: host mx.old-harbour.example[203.0.113.9] said: 550
    5.1.1 <sales@old-harbour.example>: Recipient address rejected: User unknown
    in virtual mailbox table (in reply to RCPT TO command)`,
}

/** Text in fixed columns, which says nothing once its line breaks are lost. */
export const alarm: FakeMail = {
  subject: '[PROBLEM] tide-import on worker-4: disk 94 % full',
  from: 'Watchman <watchman@ops.example>',
  receivedAt: '2026-03-02T04:40:00Z',
  html: `<html><body><p><b style="color:red">PROBLEM</b> since 04:38 (2 min)</p>
<table><tr><td>Host</td><td>worker-4.ops.example</td></tr><tr><td>Check</td><td>disk /var</td></tr><tr><td>Severity</td><td>high</td></tr></table>
<pre>Filesystem      Size  Used Avail Use% Mounted on
/dev/nvme0n1p2   98G   92G  6.1G  94% /var
tmpfs           7.8G  1.2M  7.8G   1% /run

04:38:11 tide-import[2201]: wrote 18 412 rows
04:38:12 tide-import[2201]: WARNING: temporary files are not removed (see https://wiki.ops.example/tide-import/temporary-files-are-not-removed-after-a-failed-run)</pre>
<p><a href="https://watchman.ops.example/p/99172/ack">Acknowledge</a></p></body></html>`,
}

const MONTHS = 'Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec'.split(' ')

/** Pasted out of a spreadsheet: wider than any column of text. */
export const wideTable: FakeMail = {
  subject: 'Pallets a month, by hall',
  from: 'Mira Osei <mira.osei@kestrel.example>',
  receivedAt: '2026-02-19T10:00:00Z',
  html: `<div>Here are the figures. Hall 3 is the one to look at.<br><br></div><table border="0" cellspacing="0"><tr><th>Hall</th>${MONTHS.map((month) => `<th>${month} 2025</th>`).join('')}<th>Whole year</th></tr>${[
    'Hall 1',
    'Hall 2',
    'Hall 3',
    'Yard (covered)',
  ]
    .map((hall, row) => {
      const pallets = MONTHS.map((_, month) => 1200 + ((row * 7 + month * 13) % 17) * 61)
      const cells = [...pallets, pallets.reduce((sum, each) => sum + each)]
      return `<tr><td>${hall}</td>${cells.map((cell) => `<td align="right">${cell.toLocaleString('en')}</td>`).join('')}</tr>`
    })
    .join('')}</table><div><br>Mira</div>`,
}

const CELL =
  'mso-number-format:General;padding:0in 5.4pt 0in 5.4pt;border:solid windowtext .5pt;font-family:"Aptos Narrow"'

/** 2,400 articles in more markup than is read: the last ones are missing. */
export const hugeReport: FakeMail = {
  subject: 'Stock list, complete',
  from: 'Warehouse <reports@kestrel.example>',
  receivedAt: '2026-02-18T05:00:00Z',
  html: `<html><body><p>Everything that lay in the halls last night.</p><table>${Array.from(
    { length: 2400 },
    (_, index) =>
      `<tr style='height:15.0pt'>${[
        index + 1,
        `Article ${10_000 + index * 7}`,
        `Hall ${(index % 3) + 1}`,
        (index * 37) % 400,
      ]
        .map(
          (cell) =>
            `<td nowrap valign=bottom style='${CELL}'><p class=MsoNormal><span style='color:black'>${cell}<o:p></o:p></span></p></td>`,
        )
        .join('')}</tr>`,
  ).join('')}</table><p>End of the list.</p></body></html>`,
}
