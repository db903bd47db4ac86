/*
 * Shows the task's details as an editable text, with the links found in it listed below. It keeps
 * no text of its own: typing goes out through the change callback, the new text comes back as a
 * prop, and the links are worked out from that.
 */
import { useRef } from 'react'
import { dialogInput } from '../../components/dialog/Field.tsx'
import { ExternalLink } from '../../components/ExternalLink.tsx'
import { TextArea } from '../../components/TextArea.tsx'
import { Section } from './Section.tsx'
import { taskLinkLabel, taskLinks } from './task-links.ts'
import './DetailsSection.css'

export interface DetailsSectionProps {
  readonly text: string
  /**
   * Locks the text alone. The links below it can still be followed.
   */
  readonly disabled: boolean
  readonly onChange: (text: string) => void
  readonly onLeave: () => void
}

export function DetailsSection({ text, disabled, onChange, onLeave }: DetailsSectionProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  // Worked out at each render, so the list follows unsaved typing too. Each link is also its React
  // key, which calls for a list without repeats.
  const links = taskLinks(text)
  return (
    <Section title="Details" about="Definition of done, constraints, links, or context you need while working.">
      <TextArea
        inputRef={field}
        className={dialogInput}
        aria-label="Details"
        dir="auto"
        rows={5}
        placeholder="What does finished look like? What should not be forgotten?"
        value={text}
        disabled={disabled}
        onChange={onChange}
        onBlur={onLeave}
      />
      {links.length > 0 && (
        <div className="task-links">
          <span>Related links</span>
          {links.map((link) => (
            <ExternalLink key={link} href={link}>
              {taskLinkLabel(link)} ↗
            </ExternalLink>
          ))}
        </div>
      )}
    </Section>
  )
}
