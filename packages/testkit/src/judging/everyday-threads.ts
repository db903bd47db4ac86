import type { JudgedThread } from './judged-thread.ts'
import { BETH, CALLUM, GRACE, JOE, MAREK, ME, PRIYA, SUNITA, TOM } from './office.ts'

/** Twenty that leave little doubt. */
export const EVERYDAY_THREADS: readonly JudgedThread[] = [
  {
    name: 'racking deals',
    subject: 'Winter deals: up to 30% off pallet racking',
    mail: [
      {
        from: 'StoreRight Racking <news@storeright.example>',
        receivedAt: '2026-12-15T06:02:00Z',
        html: `<table width="600"><tr><td><h1>Winter deals</h1><p>New year, new shelves. Until 31 January every bay costs up to <b>30% less</b>.</p>
<p><a href="https://news.storeright.example/c/8841">See all deals</a></p></td></tr>
<tr><td style="font-size:11px">You get this because you once asked for a catalogue. <a href="https://news.storeright.example/u/8841">Unsubscribe</a></td></tr></table>`,
      },
    ],
    category: 'untracked',
    score: [0, 10],
    why: 'An advertisement.',
    vendor: 'StoreRight Racking',
  },
  {
    name: 'stock import',
    subject: 'Nightly stock import: finished',
    mail: [
      {
        from: 'Stock system <no-reply@example.com>',
        receivedAt: '2026-12-15T02:14:00Z',
        text: 'The import finished at 02:14.\n\nArticles read: 18,204\nErrors: 0\n\nThis message was sent by a machine.',
      },
    ],
    category: 'untracked',
    score: [0, 10],
    why: 'A machine reports that all went well.',
  },
  {
    name: 'tyre order',
    subject: 'Your tyre order',
    mail: [
      {
        from: 'Molly Grip <molly@grip-and-sons.example>',
        receivedAt: '2026-12-14T13:20:00Z',
        text: `Hello Ana,

the order for the twelve lorry tyres is written out. Dave used to sign these before he retired. Who does it now?

Molly
Grip & Sons, tyres since 1961`,
      },
    ],
    category: 'needs_reply',
    score: [20, 45],
    why: 'Grip & Sons wait to hear who signs for the twelve lorry tyres.',
    vendor: 'Grip & Sons',
    answer: true,
  },
  {
    name: 'side-loader',
    subject: 'The side-loader again',
    mail: [
      {
        from: GRACE,
        receivedAt: '2026-12-14T09:05:00Z',
        text: `Ana,

our old side-loader is back in the workshop. With this one, repairs come to £17,900 for the year. Fenner would sell us a new machine for £48,500, and holds that price until Friday, 18 December.

I'd buy it. May I?

Grace
Ravensmoor Leeds`,
      },
    ],
    category: 'needs_decision',
    score: [75, 95],
    why: 'Leeds asks to replace the side-loader for £48,500, a price that holds until 18 December.',
    replyBy: '2026-12-18',
    branch: 'Leeds',
    tasks: [{ due: '2026-12-18' }],
    answer: true,
  },
  {
    name: 'timber arrived',
    subject: 'Delivery 5510',
    mail: [
      {
        from: 'Heron Timber, dispatch <dispatch@heron-timber.example>',
        receivedAt: '2026-12-14T15:40:00Z',
        text: 'Hi Ana,\n\nall 60 packs went off the lorry at your Selby branch this morning. Your man at the gate counted them and signed. Nothing missing, nothing wet.\n\nHave a good week\nOlive',
      },
    ],
    category: 'fyi',
    score: [0, 29],
    why: 'All 60 packs of timber have arrived in Selby.',
    branch: 'Selby',
    vendor: 'Heron Timber',
  },
  {
    name: 'returns figures',
    subject: 'Returns in November',
    mail: [
      {
        from: ME,
        receivedAt: '2026-12-07T08:30:00Z',
        text: 'Priya, how many loads came back in November, and why? I need it by branch.',
      },
      {
        from: PRIYA,
        receivedAt: '2026-12-07T10:11:00Z',
        text: 'Two branches still owe me their lists. You’ll have the figures on Friday, 11 December.\n\nPriya',
      },
    ],
    category: 'waiting',
    score: [5, 25],
    why: 'Priya Nair sends the returns by branch on 11 December.',
    tasks: [{ owner: 'Priya Nair', due: '2026-12-11' }],
    overdue: {
      title: 'Send the November returns by branch',
      owner: 'Priya Nair',
      due: '2026-12-11',
      isToBeChased: true,
    },
  },
  {
    name: 'overtime',
    subject: 'Overtime before Christmas',
    mail: [
      {
        from: CALLUM,
        receivedAt: '2026-12-15T08:12:00Z',
        text: `Morning Ana,

two of my loaders are ill and the yard is full. Can the other four do 16 hours of overtime each next week? That's the week before Christmas. Payroll wants to know by Thursday, 17 December.

Callum
Ravensmoor York`,
      },
    ],
    category: 'needs_decision',
    score: [65, 90],
    why: 'York asks for 16 hours of overtime for four loaders, and payroll has to know by 17 December.',
    replyBy: '2026-12-17',
    branch: 'York',
    tasks: [{ due: '2026-12-17' }],
    answer: true,
  },
  {
    name: 'bent upright',
    subject: 'Aisle 4 in Hull',
    mail: [
      {
        from: MAREK,
        receivedAt: '2026-12-15T07:45:00Z',
        text: `Ana,

yesterday a forklift clipped the racking in aisle 4 in Hull. Nobody stood near it. One upright is bent.

The fitters come on 5 January. I would close the aisle until then. Tom wants to keep it open with half the load, because of Christmas. Which is it? I have to tell him by tomorrow noon.

Marek`,
      },
    ],
    category: 'needs_decision',
    score: [70, 95],
    why: 'After a forklift bent the racking in Hull, somebody has to decide by 16 December whether aisle 4 is closed.',
    safety: true,
    replyBy: '2026-12-16',
    branch: 'Hull',
    tasks: [{ due: '2026-12-16' }],
  },
  {
    name: 'lunch',
    subject: 'Christmas lunch: what will you have?',
    mail: [
      {
        from: SUNITA,
        receivedAt: '2026-12-14T11:30:00Z',
        text: 'Hello all,\n\nlunch is on Friday at the Old Mill. Turkey, cod or mushroom pie? Tell me by Wednesday, 16 December, or you get what is left.\n\nSunita',
      },
    ],
    category: 'needs_reply',
    score: [5, 35],
    why: 'Sunita Rao orders the Christmas lunch on 16 December.',
    replyBy: '2026-12-16',
  },
  {
    name: 'thanks',
    subject: 'Skipton plasterboard',
    mail: [
      {
        from: 'Ruth Oakes <ruth@oakfield-homes.example>',
        receivedAt: '2026-12-11T16:02:00Z',
        text: 'Dear Ana,\n\nyour people in Skipton had the plasterboard here a day early, and in the rain. Please tell them thank you from all of us.\n\nRuth Oakes\nOakfield Homes',
      },
    ],
    category: 'fyi',
    score: [0, 29],
    why: 'Oakfield Homes thanks the people in Skipton for an early delivery.',
    branch: 'Skipton',
    vendor: 'Oakfield Homes',
  },
  {
    name: 'after the call',
    subject: 'After this morning’s call',
    mail: [
      {
        from: JOE,
        receivedAt: '2026-12-14T12:00:00Z',
        text: `Ana, Tom,

so that nobody forgets:
- I send the new lease for Hull to the lawyers on Friday, 18 December.
- Tom has the yard gates repaired by 8 January.

Ana, did I miss anything?

Joe`,
      },
    ],
    category: 'needs_reply',
    score: [15, 45],
    why: 'Joe Whitlock asks whether his list of what was agreed for Hull is complete.',
    branch: 'Hull',
    tasks: [
      { owner: 'Joe Whitlock', due: '2026-12-18' },
      { owner: 'Tom Ashby', due: '2027-01-08' },
    ],
  },
  {
    name: 'rota',
    subject: 'Rota for the holidays',
    mail: [
      {
        from: SUNITA,
        receivedAt: '2026-12-07T14:00:00Z',
        text: 'Ana, the rota for the holidays is with you on Thursday, 10 December.\n\nSunita',
      },
      {
        from: SUNITA,
        receivedAt: '2026-12-10T15:30:00Z',
        text: 'Three people want to swap, so I have to start again. You’ll get the rota next Thursday, 17 December.\n\nSunita',
      },
    ],
    category: 'waiting',
    score: [5, 25],
    why: 'Sunita Rao sends the holiday rota on 17 December.',
    tasks: [{ owner: 'Sunita Rao', due: '2026-12-17' }],
    overdue: { title: 'Send the rota for the holidays', owner: 'Sunita Rao', due: '2026-12-10', isToBeChased: false },
  },
  {
    name: 'cold call',
    subject: 'Quick question, Ana',
    mail: [
      {
        from: 'Jake Thorne <jake@fuelwise.example>',
        receivedAt: '2026-12-10T09:00:00Z',
        text: `Hi Ana,

I came across Ravensmoor Supply and was impressed. Companies like yours cut their fuel bill by 14% with Fuelwise.

Would 15 minutes on Thursday work for you?

Jake

P.S. If you'd rather not hear from me, reply "stop".`,
      },
    ],
    category: 'untracked',
    score: [0, 15],
    why: 'A stranger wants to sell a way to save fuel.',
    vendor: 'Fuelwise',
  },
  {
    name: 'goods in transit',
    subject: 'Your cover for goods in transit ends on 31 December',
    mail: [
      {
        from: 'Aldgate Cover <no-reply@aldgate-cover.example>',
        receivedAt: '2026-12-11T08:00:00Z',
        text: `Dear Ms Lindqvist,

your policy GT-3307 for goods in transit ends on 31 December 2026. For next year you have the choice:

A: £12,400, and you bear the first £1,000 of each claim
B: £9,800, and you bear the first £5,000 of each claim

Please choose in the customer portal by 22 December 2026. Without a choice there is no cover from 1 January.

Nobody reads answers to this address.`,
      },
    ],
    category: 'needs_decision',
    score: [80, 100],
    why: 'Without a choice in the portal by 22 December, goods in transit are not insured from January on.',
    replyBy: '2026-12-22',
    vendor: 'Aldgate Cover',
    tasks: [{ due: '2026-12-22' }],
    answer: false,
  },
  {
    name: 'no power',
    subject: 'No power in Selby',
    mail: [
      {
        from: 'Selby yard <selby@example.com>',
        receivedAt: '2026-12-15T07:10:00Z',
        text: 'All,\n\nthe power has been out since 6, so we stay closed and no lorry leaves. The grid people say noon. York delivers for us until then, and customers have been told. You don’t need to do anything.\n\nNick',
      },
    ],
    category: 'fyi',
    score: [0, 45],
    why: 'Selby is closed until noon, and York stands in.',
    rings: true,
    branch: 'Selby',
  },
  {
    name: 'new vans',
    subject: 'Plan for the new vans',
    mail: [
      {
        from: PRIYA,
        receivedAt: '2026-12-09T13:13:00Z',
        text: 'Ana, the dealers are slow before Christmas. I’ll send you the plan for the new vans in the week of 11 January.\n\nPriya',
      },
    ],
    category: 'waiting',
    score: [5, 25],
    why: 'Priya Nair sends the plan for the new vans in January.',
    tasks: [{ owner: 'Priya Nair' }],
  },
  {
    name: 'new version',
    subject: 'Stock system: before or after the count?',
    mail: [
      {
        from: BETH,
        receivedAt: '2026-12-09T10:45:00Z',
        text: 'Ana, we can take the new version of the stock system before the yearly count in March, or after it. It costs the same, and the supplier doesn’t mind. Before means that everybody learns it early, after means a quiet count. No hurry, but it should be you who decides.\n\nBeth',
      },
    ],
    category: 'needs_decision',
    score: [40, 65],
    why: 'Beth Lomax needs a choice: the new stock system before the count in March, or after it.',
    tasks: [{}],
  },
  {
    name: 'sixty days',
    subject: 'Terms of payment',
    mail: [
      {
        from: 'Hugh Bramley <hugh@bramley-build.example>',
        receivedAt: '2026-12-11T11:25:00Z',
        text: `Ana,

we've bought from you for six years now. From January we'd like to pay within 60 days, not 30. The others let us do that.

Can we agree on this?

Hugh Bramley
Bramley Build`,
      },
    ],
    category: 'needs_decision',
    score: [55, 90],
    why: 'Bramley Build asks to pay within 60 days in place of 30.',
    vendor: 'Bramley Build',
    tasks: [{ isOptional: true }],
    answer: true,
  },
  {
    name: 'order number',
    subject: 'Gates in York',
    mail: [
      {
        from: BETH,
        receivedAt: '2026-12-14T14:14:00Z',
        text: 'Ana, I have the bill for the new gates in York here, but no order number, and without one I can’t pay it. You ordered them. What is the number?\n\nBeth',
      },
    ],
    category: 'needs_reply',
    score: [15, 45],
    why: 'Beth Lomax can’t pay for the gates in York without their order number.',
    branch: 'York',
  },
  {
    name: 'roof quotes',
    subject: 'Roof of hall 2',
    mail: [
      {
        from: ME,
        receivedAt: '2026-12-01T09:00:00Z',
        text: 'Tom, please get three quotes for the roof of hall 2.',
      },
      {
        from: TOM,
        receivedAt: '2026-12-01T09:40:00Z',
        text: 'Will do. You’ll have them by Wednesday, 9 December.\n\nTom\nRavensmoor Hull',
      },
      {
        from: TOM,
        receivedAt: '2026-12-09T16:20:00Z',
        text: `Here they are:

Arden   £38,200   in March
Pike    £41,000   from 11 January
Slate   £36,900   in April

I'd take Pike: it drips on the cement. They hold the date until Wednesday, 23 December. What do you say?

Tom`,
      },
    ],
    category: 'needs_decision',
    score: [70, 95],
    why: 'Tom Ashby recommends Pike for the roof in Hull at £41,000, and Pike holds the date until 23 December.',
    replyBy: '2026-12-23',
    branch: 'Hull',
    tasks: [{ due: '2026-12-23' }],
    overdue: {
      title: 'Get three quotes for the roof of hall 2',
      owner: 'Tom Ashby',
      due: '2026-12-09',
      isToBeChased: false,
    },
  },
]
