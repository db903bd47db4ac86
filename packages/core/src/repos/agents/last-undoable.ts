/**
 * For queries: the journal entry that "the last action here" takes back. It is what the user did last to the thread or, when
 * an agent has worked on it since, the agent's entry. Both arguments are columns of the surrounding query.
 */
export function lastUndoable(threadId: string, agentsEntry: string): string {
  return `coalesce((
    SELECT id FROM action
     WHERE target_kind = 'thread' AND target_id = ${threadId} AND agent IN ('system', 'vesk')
       AND inverse_payload IS NOT NULL AND undone_at IS NULL
       AND NOT EXISTS (
         SELECT 1 FROM action AS later
          WHERE later.id = ${agentsEntry} AND (later.created_at, later.rowid) > (action.created_at, action.rowid)
       )
     ORDER BY created_at DESC, rowid DESC
     LIMIT 1
  ), ${agentsEntry})`
}
