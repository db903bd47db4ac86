import { createContext, type ReactNode, type RefObject, useContext, useLayoutEffect, useRef, useState } from 'react'
import { Dot } from '../../../components/Dot.tsx'
import './CardIndex.css'

interface ListedCard {
  readonly title: string
  /** Of its dot: whether what it is about is well. Undefined where there is nothing to say. */
  readonly standing: string | undefined
  readonly element: HTMLElement
}

/** Lists a card, until the function that it returns is called. */
type ListCard = (card: ListedCard) => () => void

const ListCardContext = createContext<ListCard>(() => () => {})

/** Above the cards of a long page: the way to each, and at a glance which of them needs the user. */
export function CardIndex({ children }: { readonly children: ReactNode }) {
  const [cards, setCards] = useState<readonly ListedCard[]>([])
  const [listCard] = useState(
    (): ListCard => (card) => {
      setCards((others) => [...others, card].sort(inPageOrder))
      return () => setCards((others) => others.filter((other) => other !== card))
    },
  )
  return (
    <ListCardContext value={listCard}>
      <nav className="card-index" aria-label="On this page">
        {cards.map(({ title, standing, element }) => (
          <button key={title} type="button" className="card-index__card" onClick={() => goTo(element)}>
            {standing && <Dot color={standing} />}
            {title}
          </button>
        ))}
      </nav>
      {children}
    </ListCardContext>
  )
}

/** For the element that holds the card. It can take the focus, so that Tab goes on from there. */
export function useListedCard(title: string, standing: string | undefined): RefObject<HTMLDivElement | null> {
  const place = useRef<HTMLDivElement>(null)
  const listCard = useContext(ListCardContext)
  useLayoutEffect(() => {
    const element = place.current
    return element ? listCard({ title, standing, element }) : undefined
  }, [listCard, title, standing])
  return place
}

function inPageOrder(one: ListedCard, other: ListedCard): number {
  return one.element.compareDocumentPosition(other.element) & Node.DOCUMENT_POSITION_FOLLOWING ? -1 : 1
}

function goTo(element: HTMLElement): void {
  element.scrollIntoView({ block: 'start' })
  element.focus({ preventScroll: true })
}
