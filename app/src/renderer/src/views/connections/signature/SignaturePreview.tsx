import { PREVIEW_MESSAGE, signaturePreviewBlocks } from '#shared/compose/signature.ts'
import './SignaturePreview.css'

/** The paragraphs that a recipient gets. */
export function SignaturePreview({ text }: { readonly text: string }) {
  const paragraphs = signaturePreviewBlocks(text).map((lines) => lines.join('\n') || '\n')
  return (
    <div className="signature-settings__column">
      <span id="signature-preview-label" className="signature-settings__label">
        Preview
      </span>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields */}
      <div className="signature-preview__mail" role="group" aria-labelledby="signature-preview-label">
        {paragraphs.map((paragraph, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: paragraphs are known by nothing else
          <p key={index} data-placeholder={paragraph === PREVIEW_MESSAGE && index === 0}>
            {paragraph}
          </p>
        ))}
        {paragraphs.length === 1 && (
          <p data-placeholder="true">No signature. Mail goes out with only what you write.</p>
        )}
      </div>
    </div>
  )
}
