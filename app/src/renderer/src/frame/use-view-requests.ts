import { useEffect, useState } from 'react'
import type { MailSearchRequest } from '../views/mail/state/use-search-requests.ts'
import type { Navigate, ViewId } from '../window/view-ids.ts'

export interface ViewRequests {
  readonly mailSearch: MailSearchRequest | undefined
  readonly mailSearchFocus: number | undefined
  readonly signature: number | undefined
  readonly updateDetails: number | undefined
  readonly searchMail: (query: string) => void
  readonly focusMailSearch: () => void
  readonly openSignature: () => void
  readonly openUpdateDetails: () => void
  readonly dropMailSearch: () => void
  readonly dropMailSearchFocus: () => void
}

/**
 * What another part of the window asks of a view, which may still have to open for it. A request goes once the view has
 * taken it, or it would come back with every later visit.
 */
export function useViewRequests(view: ViewId, navigate: Navigate): ViewRequests {
  const [mailSearch, setMailSearch] = useState<MailSearchRequest>()
  const [mailSearchFocus, setMailSearchFocus] = useState<number>()
  const [signature, setSignature] = useState<number>()
  const [updateDetails, setUpdateDetails] = useState<number>()

  useEffect(() => {
    if (view === 'settings') return
    setSignature(undefined)
    setUpdateDetails(undefined)
  }, [view])

  return {
    mailSearch,
    mailSearchFocus,
    signature,
    updateDetails,
    searchMail(query) {
      setMailSearch({ query, key: Date.now() })
      setMailSearchFocus(Date.now())
      navigate('mail')
    },
    focusMailSearch: () => setMailSearchFocus(Date.now()),
    openSignature() {
      navigate('settings')
      setSignature(Date.now())
    },
    openUpdateDetails() {
      navigate('settings')
      setUpdateDetails(Date.now())
    },
    dropMailSearch: () => setMailSearch(undefined),
    dropMailSearchFocus: () => setMailSearchFocus(undefined),
  }
}
