import { Pill } from '../components/Pill.tsx'

export function Direction({ isMine }: { readonly isMine: boolean }) {
  return (
    <span data-mine={isMine}>
      <Pill>{isMine ? 'Sent by you' : 'Received'}</Pill>
    </span>
  )
}
