import type { ReactNode } from 'react'

const pencil = (
  <>
    <path d="M4 20l1.1-4.5L15.9 4.7a1.7 1.7 0 0 1 2.4 0l1 1a1.7 1.7 0 0 1 0 2.4L8.5 18.9z" />
    <path d="M13.4 7.2l3.4 3.4" />
  </>
)

/** Drawn on a square of 24 units. At 16 px a pixel is 1.5 units, so edges lie on 3.75, 5.25 and so on to stay sharp. */
export const GLYPHS = {
  mail: (
    <>
      <path d="M3.75 13.5l2.8-7.1a1.9 1.9 0 0 1 1.8-1.2h7.3a1.9 1.9 0 0 1 1.8 1.2l2.8 7.1v3.8a2 2 0 0 1-2 2H5.75a2 2 0 0 1-2-2z" />
      <path d="M3.75 13.5h4.5l1.4 2.5h4.7l1.4-2.5h4.5" />
    </>
  ),
  brief: (
    <>
      <path d="M2.75 18.75h18.5" />
      <path d="M7 18.75a5 5 0 0 1 10 0" />
      <path d="M12 10.5V7.25M6.5 13.2l-2.2-2.2M17.5 13.2l2.2-2.2" />
    </>
  ),
  triage: (
    <>
      <path d="M3.75 6h16.5M3.75 12h16.5M3.75 18h6.5" />
      <path d="M14 17.8l2.2 2.2 4.3-4.6" />
    </>
  ),
  drafts: pencil,
  board: (
    <>
      <rect x="3.75" y="4" width="4.5" height="16.25" rx="1.4" />
      <rect x="9.75" y="4" width="4.5" height="8" rx="1.4" />
      <rect x="15.75" y="4" width="4.5" height="12" rx="1.4" />
    </>
  ),
  tasks: (
    <>
      <rect x="3.75" y="3.75" width="16.5" height="16.5" rx="4" />
      <path d="M8 12.3l2.8 2.8 5.3-5.9" />
    </>
  ),
  cal: (
    <>
      <rect x="3.75" y="5.25" width="16.5" height="15" rx="2.5" />
      <path d="M3.75 9.9h16.5M8.25 3v4M15.75 3v4" />
    </>
  ),
  agents: (
    <>
      <rect x="5.25" y="8.25" width="13.5" height="11.25" rx="3" />
      <path d="M12 8.25V4.25M9.5 12.75v2M14.5 12.75v2M2.25 12.25v3.25M21.75 12.25v3.25" />
    </>
  ),
  memory: (
    <>
      <path d="M12 3.75l8.5 4.4-8.5 4.4-8.5-4.4z" />
      <path d="M3.5 12.2l8.5 4.4 8.5-4.4M3.5 16.1l8.5 4.4 8.5-4.4" />
    </>
  ),
  log: <path d="M2.5 12h4.25L9.5 4.5l5 15 2.75-7.5h4.25" />,
  settings: (
    <>
      <path d="M9 3v4.5M15 3v4.5M12 17.25V21" />
      <path d="M6 7.5h12v3.75a6 6 0 0 1-12 0z" />
    </>
  ),
  compose: pencil,
  search: (
    <>
      <circle cx="10.5" cy="10.5" r="6.5" />
      <path d="M15.3 15.3l5 5" />
    </>
  ),
  plus: <path d="M12 5v14M5 12h14" />,
  close: <path d="M6 6l12 12M18 6L6 18" />,
  expand: <path d="M14.25 4.5h5.25v5.25M19.5 4.5l-6 6M9.75 19.5H4.5v-5.25M4.5 19.5l6-6" />,
  collapse: <path d="M19.5 9.75h-5.25V4.5M14.25 9.75l6-6M4.5 14.25h5.25v5.25M9.75 14.25l-6 6" />,
  dots: (
    <g fill="currentColor">
      <circle cx="5.5" cy="12" r="0.9" />
      <circle cx="12" cy="12" r="0.9" />
      <circle cx="18.5" cy="12" r="0.9" />
    </g>
  ),
  chevron: <path d="M9.25 5.75L15.5 12l-6.25 6.25" />,
  sent: (
    <>
      <path d="M20.5 3.5L14 20.5l-3.6-6.9L3.5 10z" />
      <path d="M20.5 3.5L10.4 13.6" />
    </>
  ),
  archive: (
    <>
      <rect x="3" y="4.25" width="18" height="4.75" rx="1.2" />
      <path d="M4.75 9v8.75a2 2 0 0 0 2 2h10.5a2 2 0 0 0 2-2V9M10 13h4" />
    </>
  ),
  allmail: (
    <>
      <rect x="3.5" y="7.75" width="17" height="12" rx="2" />
      <path d="M4.4 9.2l7.6 5.5 7.6-5.5M6.5 4.25h11" />
    </>
  ),
  folder: (
    <path d="M3.75 6.75A1.75 1.75 0 0 1 5.5 5h3.8a1.75 1.75 0 0 1 1.35.63l1.2 1.45h6.65a1.75 1.75 0 0 1 1.75 1.75v8.67a1.75 1.75 0 0 1-1.75 1.75h-13a1.75 1.75 0 0 1-1.75-1.75z" />
  ),
  copy: (
    <>
      <rect x="8.75" y="8.75" width="11.5" height="11.5" rx="2" />
      <path d="M15.25 8.75V5.5a2 2 0 0 0-2-2H5.5a2 2 0 0 0-2 2v7.75a2 2 0 0 0 2 2h3.25" />
    </>
  ),
  thumb: (
    <path d="M7.5 10.75v9H4.75a1 1 0 0 1-1-1v-7a1 1 0 0 1 1-1zl3.9-7a2.3 2.3 0 0 1 2.3 2.9l-.85 3.1h5.4a1.9 1.9 0 0 1 1.86 2.3l-1.3 6.2a1.9 1.9 0 0 1-1.86 1.5H7.5" />
  ),
  paperclip: (
    <path transform="rotate(40 12 12)" d="M16 7.5V16a4 4 0 0 1-8 0V6a2.7 2.7 0 0 1 5.4 0v9.4a1.4 1.4 0 0 1-2.8 0V7.5" />
  ),
} satisfies Record<string, ReactNode>
