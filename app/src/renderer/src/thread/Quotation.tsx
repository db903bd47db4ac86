import { createContext, type ReactNode, useContext } from 'react'
import { Disclosure } from './Disclosure.tsx'
import { oneLine } from './one-line.ts'
import './message-block.css'
import './Quotation.css'

/** Whether a quote says again what stands above in the same conversation. Then a long one is folded to its first line. */
export const RepeatsConversation = createContext(false)

const LONG = 400

export interface QuotationProps {
  /** Gives what the quote says, for its length and its first line. */
  readonly text: () => string
  readonly children: ReactNode
}

export function Quotation({ text, children }: QuotationProps) {
  const repeated = useContext(RepeatsConversation) ? text() : ''
  return (
    <blockquote className="message-block quotation" dir="auto">
      {repeated.length > LONG ? (
        <Disclosure className="quotation__fold" summary={<FoldedLine text={repeated} />}>
          <RepeatsConversation value={false}>{children}</RepeatsConversation>
        </Disclosure>
      ) : (
        children
      )}
    </blockquote>
  )
}

function FoldedLine({ text }: { readonly text: string }) {
  return (
    <>
      <span className="quotation__line">{oneLine(text)}</span>
      <span className="quotation__title">Quoted text</span>
    </>
  )
}
