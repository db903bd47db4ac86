import type { ReactNode } from 'react'
import './message-block.css'
import './Quotation.css'

/** What the sender quotes, which may be a quote itself. */
export function Quotation({ children }: { readonly children: ReactNode }) {
  return (
    <blockquote className="message-block quotation" dir="auto">
      {children}
    </blockquote>
  )
}
