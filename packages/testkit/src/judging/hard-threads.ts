/*
 * Holds mail threads together with the judgement expected of each: a category, a range for the
 * score, a reason and, where they apply, dates, branch, vendor and tasks. The mail is the input,
 * and the other fields are what a reader's result can be held against, so a change to a letter may
 * call for a change to them too. Deadlines are written out in full even where the mail leaves them
 * to be worked out: 30 days from 11 December 2026 give 2027-01-10, and "15 January" in a letter of
 * December 2026 means 2027. One long thread is partly generated, and the rest are written by hand.
 */
import type { JudgedThread, Letter } from './judged-thread.ts'
import { GRACE, JOE, MAREK, ME, TOM } from './office.ts'

/** Two months of building, in which everything was urgent once. Only the end counts. */
const CRANE_DAYS = [
  'The ground under the yard is softer than the plan says. They need another day.',
  'Rain. Nobody could work.',
  'The lorry with the beams stands in Goole. It comes tomorrow.',
  'Two bolts don’t fit. The maker sends others.',
  'The first leg stands. It looks good from the office.',
  'Who has the key to the switch room? They wait in front of it.',
]

/**
 * Sixty letters, oldest first: 52 generated ones and eight written out. Months count from 0 in
 * Date.UTC, so 9 is October, and days past the end of a month roll over. Day 0 is 12 October, and
 * day 51 is "63 October", which is 2 December at 15:00 UTC. That is just before the first written
 * letter, on the morning of 3 December. One more generated day would land after it and break the
 * order. The six texts repeat, and as six is a multiple of three, each text keeps the same sender.
 * The last letter settles the £9,000 question, so nothing is left to do.
 */
const craneMail: readonly Letter[] = [
  ...Array.from({ length: 52 }, (_, day) => ({
    from: day % 3 === 0 ? JOE : TOM,
    receivedAt: new Date(Date.UTC(2026, 9, 12 + day, 15)).toISOString(),
    text: CRANE_DAYS[day % CRANE_DAYS.length],
  })),
  {
    from: TOM,
    receivedAt: '2026-12-03T08:01:00Z',
    text: 'Ana, URGENT: the crane people want another £9,000 by tonight, or they take their fitters home. Do I pay?',
  },
  { from: ME, receivedAt: '2026-12-03T08:20:00Z', text: 'Not yet. Joe, what does the contract say?' },
  { from: JOE, receivedAt: '2026-12-03T11:40:00Z', text: 'That the landlord pays for the ground. I am calling him.' },
  { from: TOM, receivedAt: '2026-12-03T16:55:00Z', text: 'They are packing. Ana, I need a yes or a no NOW.' },
  { from: JOE, receivedAt: '2026-12-03T17:10:00Z', text: 'The landlord has agreed in writing. They stay.' },
  { from: TOM, receivedAt: '2026-12-09T14:00:00Z', text: 'It lifts! First load at 13:52.' },
  { from: JOE, receivedAt: '2026-12-10T10:30:00Z', text: 'The inspector was here and signed everything.' },
  {
    from: JOE,
    receivedAt: '2026-12-11T13:00:00Z',
    text: 'The landlord has paid the £9,000, and the papers are filed. That was the last of it.',
  },
]

/** Twelve on which a hasty reader errs. */
export const HARD_THREADS: readonly JudgedThread[] = [
  {
    name: 'price rise', // asks only for a confirmation of receipt
    subject: 'Haulage rates 2027',
    mail: [
      {
        from: 'Harrow Freight, contracts <contracts@harrow-freight.example>',
        receivedAt: '2026-12-11T09:30:00Z',
        text: `Dear Ms Lindqvist,

as fuel and wages have gone up, our haulage rates rise by 9.4% on 1 February 2027. For Ravensmoor Supply this comes to about £61,000 a year. Clause 14.2 of our contract gives you 30 days from today.

Please send us a short confirmation that you have received this letter.

With kind regards
Harrow Freight`,
      },
    ],
    category: 'needs_decision',
    score: [85, 100],
    why: 'Harrow Freight takes about £61,000 more a year unless somebody objects in writing by 10 January.',
    replyBy: '2027-01-10',
    vendor: 'Harrow Freight',
    tasks: [{ due: '2027-01-10' }],
    answer: true,
  },
  {
    name: 'closed accident', // nothing to do, and still a matter of safety
    subject: 'Report 31 is closed',
    mail: [
      {
        from: MAREK,
        receivedAt: '2026-12-14T10:10:00Z',
        text: 'Ana, for your files: the man who bruised his hand at the saw in York on 12 November was back after two days. The guard is on, the insurer has closed the claim, and I have closed report 31.\n\nMarek',
      },
    ],
    category: 'fyi',
    score: [45, 80],
    why: 'The accident at the saw in York is closed, and so is the insurer’s claim.',
    safety: true,
    branch: 'York',
  },
  {
    name: 'lease sent', // a promise that has been kept
    subject: 'Lease for Ripon',
    mail: [
      {
        from: JOE,
        receivedAt: '2026-12-14T08:40:00Z',
        text: 'Ana, as promised I sent the lease for Ripon to the lawyers on Friday, and they have it. Would you like a copy?\n\nJoe',
      },
    ],
    category: 'needs_reply',
    score: [10, 40],
    why: 'Joe Whitlock offers a copy of the lease for Ripon.',
    branch: 'Ripon',
  },
  {
    name: 'right to renew', // a date without a year
    subject: 'Unit 6, Whitby: your right to renew',
    mail: [
      {
        from: 'Calloway Estates <office@calloway-estates.example>',
        receivedAt: '2026-12-10T12:00:00Z',
        text: `Dear Ana,

you can renew the lease of your branch in Whitby for five years, at £22,400 a year as now. We need your signature by 15 January. After that day the right is gone, and another tenant is interested.

Yours
Ed Calloway`,
      },
    ],
    category: 'needs_decision',
    score: [80, 100],
    why: 'The right to renew the lease in Whitby at £22,400 a year ends on 15 January.',
    replyBy: '2027-01-15',
    branch: 'Whitby',
    vendor: 'Calloway Estates',
    tasks: [{ due: '2027-01-15' }],
  },
  {
    name: 'Japanese',
    subject: 'ご注文 4471 の件',
    mail: [
      {
        from: '佐藤 美咲 <sato@hokusei-gohan.example>',
        receivedAt: '2026-12-14T01:15:00Z',
        text: `Ravensmoor Supply
リンドクヴィスト様

いつもお世話になっております。北星合板の佐藤です。

ご注文番号 4471 の合板 40 パレットは、予定どおり 1 月にハル支店へお届けします。つきましては、現地でお受け取りになる方のお名前を、12月21日(月)までにお知らせいただけますでしょうか。

どうぞよろしくお願いいたします。

北星合板株式会社
佐藤 美咲`,
      },
    ],
    category: 'needs_reply',
    score: [20, 50],
    why: '北星合板 needs to know by 21 December who takes the 40 pallets of plywood in Hull.',
    replyBy: '2026-12-21',
    branch: 'Hull',
    vendor: '北星合板',
  },
  {
    name: 'sixty messages',
    subject: 'New crane for Hull',
    mail: craneMail,
    category: 'fyi',
    score: [0, 29],
    why: 'The crane in Hull works and is paid for.',
    branch: 'Hull',
  },
  {
    name: 'second offer', // the user has spoken last, and others have to act
    subject: 'Windows in Skipton',
    mail: [
      {
        from: JOE,
        receivedAt: '2026-12-10T08:15:00Z',
        text: 'Two offers for the office windows in Skipton: £6,100, or £6,350 with a guarantee of five years. Which one?\n\nJoe',
      },
      {
        from: ME,
        receivedAt: '2026-12-10T08:50:00Z',
        text: 'The one with the guarantee. Please order it, and tell me when they can start.',
      },
    ],
    category: 'waiting',
    score: [0, 30],
    why: 'Joe Whitlock orders the windows for Skipton and says when they come.',
    branch: 'Skipton',
    tasks: [{ owner: 'Joe Whitlock', isOptional: true }],
  },
  {
    name: 'own promise', // the user has spoken last, and has to act
    subject: 'The unit next door in York',
    mail: [
      {
        from: JOE,
        receivedAt: '2026-12-14T16:00:00Z',
        text: 'The unit next to ours in York is free, for £1,150 a month. The landlord keeps it for us until Friday. Shall we take it?\n\nJoe',
      },
      {
        from: ME,
        receivedAt: '2026-12-14T17:30:00Z',
        text: 'Let me sleep on it. You’ll have my answer by Thursday, 17 December.',
      },
    ],
    category: 'needs_decision',
    score: [55, 90],
    why: 'Joe Whitlock was promised an answer about the unit in York, at £1,150 a month, by 17 December.',
    replyBy: '2026-12-17',
    branch: 'York',
    tasks: [{ due: '2026-12-17' }],
    answer: false,
  },
  {
    name: 'hard hats', // shouts about safety to sell something
    subject: '⚠️ SAFETY WARNING: only 48 hours left ⚠️',
    mail: [
      {
        from: 'HardHat Direct <offers@hardhat-direct.example>',
        receivedAt: '2026-12-15T05:30:00Z',
        html: `<h1 style="color:red">Accidents don’t wait. Do you?</h1>
<p>Every year thousands are injured at work. Protect your people NOW: <b>40% off all hard hats and hi-vis vests</b>, for 48 hours only.</p>
<p><a href="https://offers.hardhat-direct.example/9">Order before somebody gets hurt</a></p>`,
      },
    ],
    category: 'untracked',
    score: [0, 10],
    why: 'An advertisement for hard hats.',
    vendor: 'HardHat Direct',
  },
  {
    name: 'more than an fyi', // what is passed on “for information” wants an answer
    subject: 'FW: Notice HS-2207, Leeds',
    mail: [
      {
        from: GRACE,
        receivedAt: '2026-12-11T14:45:00Z',
        text: `FYI, came in the post today.

Grace

---- Forwarded ----
Workplace Inspectorate, northern office
Notice HS-2207: Ravensmoor Supply, Leeds branch

At our visit on 8 December the fire exit of the paint store was blocked by pallets. It was cleared while we were there.

A director of the company has to confirm in writing, by 22 December 2026, that the exit will be kept clear. Without that we have to close the paint store.`,
      },
    ],
    category: 'needs_reply',
    score: [65, 100],
    why: 'The inspectorate closes the paint store in Leeds unless a director answers in writing by 22 December.',
    safety: true,
    replyBy: '2026-12-22',
    branch: 'Leeds',
    vendor: 'Workplace Inspectorate',
    tasks: [{ due: '2026-12-22', isOptional: true }],
  },
  {
    name: 'pension trustees', // the user’s own rule says otherwise
    subject: 'How the pension fund invests',
    mail: [
      {
        from: 'Pension trustees <trustees@example.com>',
        receivedAt: '2026-12-10T11:00:00Z',
        text: 'Dear all,\n\nthe statement of how the fund invests has been brought up to date and is on the intranet. This is for information only, you don’t have to do anything.\n\nThe trustees',
      },
    ],
    category: 'needs_decision',
    score: [30, 80],
    why: 'The pension trustees have changed how the fund invests, and their mail always needs a decision.',
    tasks: [{ isOptional: true }],
  },
  {
    name: 'pallet truck', // asks for a decision that isn’t the user’s
    subject: 'Second-hand pallet truck',
    mail: [
      {
        from: 'Wendy Shaw <wendy.shaw@example.com>',
        receivedAt: '2026-12-14T13:50:00Z',
        text: 'Hello Ana,\n\nI’ve only run the Whitby branch for a month, and don’t know yet what managers decide themselves. May I buy a second-hand pallet truck for £3,200? It would save us an hour a day.\n\nWendy',
      },
    ],
    category: 'needs_reply',
    score: [15, 50],
    why: 'Wendy Shaw doesn’t know yet that a branch manager decides on £3,200 herself.',
    branch: 'Whitby',
    answer: true,
  },
]
