import type { FakeMail } from '../fake-mail.ts'

/**
 * Five tables deep, with a hidden preheader, a counting pixel, pictures that lie on the sender's server, and a button that
 * only Outlook isn't meant to show.
 */
export const newsletter: FakeMail = {
  subject: 'Rye is back, and so is the long table',
  from: 'Marlow & Finch Bakery <news@marlowfinch.example>',
  receivedAt: '2026-03-01T07:02:11Z',
  html: `<!DOCTYPE html PUBLIC "-//W3C//DTD XHTML 1.0 Transitional//EN" "http://www.w3.org/TR/xhtml1/DTD/xhtml1-transitional.dtd">
<html xmlns="http://www.w3.org/1999/xhtml" xmlns:v="urn:schemas-microsoft-com:vml">
<head>
<meta http-equiv="Content-Type" content="text/html; charset=UTF-8">
<title>March at the bakery</title>
<link rel="stylesheet" href="https://fonts.marlowfinch.example/css?family=Lora">
<!--[if mso]><style>td { font-family: Georgia !important }</style><![endif]-->
<style type="text/css">
  @import url("https://cdn.marlowfinch.example/mail.css");
  body { margin: 0; background: #f6efe6 url(https://cdn.marlowfinch.example/linen.png) }
  .button { background: #b4552d; color: #fff }
  @media (max-width: 600px) { .column { width: 100% !important } }
</style>
</head>
<body bgcolor="#f6efe6">
<div style="display:none;font-size:1px;color:#f6efe6;max-height:0;overflow:hidden">Invisible: three loaves, one table, forty chairs.&zwnj;&nbsp;&zwnj;&nbsp;</div>
<table role="presentation" width="100%" cellpadding="0" cellspacing="0" border="0"><tr><td align="center">
 <table role="presentation" width="600" cellpadding="0" cellspacing="0" border="0">
  <tr><td align="right" style="font-size:11px"><a href="https://news.marlowfinch.example/view?m=8841&amp;r=ana">View this in your browser</a></td></tr>
  <tr><td><a href="https://news.marlowfinch.example/c/8841/1"><img src="https://cdn.marlowfinch.example/logo@2x.png" width="220" alt="Marlow &amp; Finch"></a></td></tr>
  <tr><td>
   <table role="presentation" width="100%"><tr><td>
    <h1 style="font:32px/38px Lora,Georgia,serif">Rye is back, and so is the long table</h1>
    <p style="font:16px/24px Arial">Hello Ana,</p>
    <p style="font:16px/24px Arial">After a winter of wheat we have found a mill that grinds rye the way we like it: slowly, and on a Tuesday. From the first of March the <b>Hundred-Hour Rye</b> lies on the counter again, every day until it is gone.</p>
   </td></tr></table>
  </td></tr>
  <tr><td>
   <table role="presentation" width="100%"><tr>
    <td class="column" width="50%" valign="top"><table role="presentation"><tr><td>
      <img src="https://cdn.marlowfinch.example/rye.jpg" width="280" alt="A dark loaf, cut open"></td></tr>
      <tr><td><h2>Hundred-Hour Rye</h2><p>Rye, water, salt, patience. Keeps for nine days.</p>
      <table role="presentation" class="button"><tr><td style="mso-hide:all"><a href="https://news.marlowfinch.example/c/8841/2?to=rye&amp;reader=5f2b">Reserve a loaf</a></td></tr></table></td></tr></table></td>
    <td class="column" width="50%" valign="top"><table role="presentation"><tr><td>
      <img src="https://cdn.marlowfinch.example/table.jpg" width="280" alt="Forty chairs at one table"></td></tr>
      <tr><td><h2>The long table</h2><p>Soup, bread and forty chairs, on the last Friday of the month.</p>
      <table role="presentation" class="button"><tr><td><a href="https://news.marlowfinch.example/c/8841/3?to=table&amp;reader=5f2b">Take a chair</a></td></tr></table></td></tr></table></td>
   </tr></table>
  </td></tr>
  <tr><td><hr><h2>Also this month</h2>
   <ul><li>Open at six, not at seven, for everyone on the early shift</li><li>Cinnamon knots on Sundays</li><li>The oven rests on the 19th</li></ul></td></tr>
  <tr><td style="font:11px/16px Arial;color:#8b7f73"><p>Marlow &amp; Finch Bakery, 4 Tanner's Yard, Westbrook</p>
   <p>You receive this because you asked for news in our shop. <a href="https://news.marlowfinch.example/u/5f2b">Unsubscribe</a> | <a href="https://news.marlowfinch.example/p/5f2b">Update your preferences</a></p></td></tr>
 </table>
</td></tr></table>
<img src="https://news.marlowfinch.example/open/8841/5f2b.gif" width="1" height="1" alt="">
</body></html>`,
}

export const receipt: FakeMail = {
  subject: 'Your order 20-48113 is confirmed',
  from: 'Halden Outdoor <orders@halden-outdoor.example>',
  receivedAt: '2026-02-27T18:40:52Z',
  html: `<html><head><style>.muted{color:#888}</style></head><body style="font-family:Helvetica,Arial">
<div style="max-width:640px;margin:auto">
<img src="https://static.halden-outdoor.example/mail/logo.png" alt="Halden Outdoor" height="32">
<h1>Thank you, Ana!</h1>
<p>We have your order and start packing it today. You get another mail when it leaves our house.</p>
<table cellpadding="6"><tr><th align="left">Order</th><td>20-48113</td></tr><tr><th align="left">Paid with</th><td>Card ending in 0042</td></tr><tr><th align="left">Delivery</th><td>Tue, 3 March – Thu, 5 March</td></tr></table>
<h2>What you ordered</h2>
<table width="100%" cellpadding="8" style="border-collapse:collapse">
<thead><tr><th align="left">Item</th><th>Size</th><th>Quantity</th><th align="right">Price</th></tr></thead>
<tbody>
<tr><td>Rain jacket “Skerry”, moss green</td><td>M</td><td>1</td><td align="right">€189.00</td></tr>
<tr><td>Merino socks, pair</td><td>39–42</td><td>3</td><td align="right">€44.70</td></tr>
<tr><td>Repair patches for tents and jackets, self-adhesive, transparent</td><td></td><td>1</td><td align="right">€8.90</td></tr>
</tbody>
<tfoot><tr><td colspan="3">Delivery</td><td align="right">€0.00</td></tr><tr><td colspan="3"><b>Total</b></td><td align="right"><b>€242.60</b></td></tr></tfoot>
</table>
<p><a href="https://www.halden-outdoor.example/orders/20-48113?key=c1f0a9" style="background:#234;color:#fff;padding:12px 20px">See your order</a></p>
<h3>Delivered to</h3>
<address>Ana Lindqvist<br>Kvarngatan 12<br>118 47 Stockholm</address>
<p class="muted">You can send everything back within 30 days. The label lies in the parcel.</p>
</div></body></html>`,
}

/** Plain text alone, laid out with marks, and with the long addresses of a mail program that counts clicks. */
export const delivery: FakeMail = {
  subject: 'Your parcel comes tomorrow between 10:00 and 12:00',
  from: 'Norrsken Parcel <no-reply@norrsken-parcel.example>',
  receivedAt: '2026-03-02T16:05:00Z',
  text: `Norrsken Parcel
****************************************

Your parcel is on its way

Hello Ana Lindqvist,

we have a parcel for you from Halden Outdoor. Our driver plans to be with you tomorrow, and needs no signature.

Parcel number: NP 4471 0098 2213
Day: Tuesday, 3 March
Time: 10:00 – 12:00
Weight: 1.4 kg

Follow the parcel ( https://track.norrsken-parcel.example/t/44710098 )

Won't be at home?

* Leave it with a neighbour
* Leave it at the door
* Fetch it from a shop, open until 22:00

Change the delivery ( https://track.norrsken-parcel.example/change/44710098?auth=eyJwIjoiNDQ3MTAwOTgyMjEzIiwiYyI6IlNFIiwidCI6MTc3MjQ2MjcwMH0.Qm9yZWFs )

----------------------------------------

Help ( https://www.norrsken-parcel.example/help )
Terms ( https://www.norrsken-parcel.example/terms )
Privacy ( https://www.norrsken-parcel.example/privacy )

You received this email because a sender gave us your address for this parcel. Please don't answer it, nobody reads this mailbox.

© 2026 Norrsken Parcel AB. All rights reserved.`,
}

export const oneTimeCode: FakeMail = {
  subject: '481 902 is your code',
  from: 'Ledgerwell <security@ledgerwell.example>',
  receivedAt: '2026-03-02T08:14:03Z',
  html: `<html><body><center><table width="480"><tr><td align="center">
<img src="https://cdn.ledgerwell.example/l.png" alt="">
<p>Enter this code to sign in to Ledgerwell:</p>
<p style="font-size:34px;letter-spacing:6px"><strong>481 902</strong></p>
<p>It works for ten minutes. If it wasn't you, <a href="https://www.ledgerwell.example/account/lock">lock your account</a>.</p>
</td></tr></table></center></body></html>`,
}

const ICS = `BEGIN:VCALENDAR
VERSION:2.0
METHOD:REQUEST
BEGIN:VEVENT
UID:5d0e1c@kestrel.example
DTSTART:20260305T130000Z
DTEND:20260305T134500Z
SUMMARY:Kick-off: new warehouse
LOCATION:Room Fjord and online
ORGANIZER;CN=Jonas Brandt:mailto:jonas.brandt@kestrel.example
END:VEVENT
END:VCALENDAR
`

export const invitation: FakeMail = {
  subject: 'Invitation: Kick-off: new warehouse, Thu 5 March 14:00 (CET)',
  from: 'Jonas Brandt <jonas.brandt@kestrel.example>',
  receivedAt: '2026-03-01T15:21:37Z',
  html: `<html><body><div itemscope itemtype="http://schema.org/Event"><span style="display:none" itemprop="name">Invisible: Kick-off</span>
<table cellspacing="0" cellpadding="8" border="0" style="width:100%;border:1px solid #ccc"><tr><td>
<h3><span itemprop="name">Kick-off: new warehouse</span></h3>
<div>Let's agree on who does what until the keys are handed over. Please bring your list of open points.</div>
<table cellpadding="0"><tr><td><i>When</i></td><td><time datetime="20260305T130000Z">Thu 5 March 2026, 14:00 – 14:45</time> (Central European Time)</td></tr>
<tr><td><i>Where</i></td><td>Room Fjord, or <a href="https://meet.kestrel.example/j/88120">join online</a></td></tr>
<tr><td><i>Who</i></td><td>Jonas Brandt (organiser), Ana Lindqvist, Mira Osei, Tomás Vidal</td></tr></table>
<p><strong>Going?</strong> <a href="https://calendar.kestrel.example/r?a=yes">Yes</a> - <a href="https://calendar.kestrel.example/r?a=maybe">Maybe</a> - <a href="https://calendar.kestrel.example/r?a=no">No</a></p>
</td></tr></table></div></body></html>`,
  attachments: [{ name: 'invite.ics', contentType: 'text/calendar', content: ICS }],
}
