/*
 * Puts the Reviewer's threads to the classification service as a fixed set of questions, plus one
 * for each notification rule. The answers about a thread become one decision, and the base class
 * merges these with what the other model says about the rest. Questions and decisions are tied
 * together by names and by the order of the rules, so both sides have to change together.
 */
import type { TriageCategory } from '@tolvane/core/repos/agents/classification.ts'
import type { JevQuestions } from '@tolvane/providers/jev-answers.ts'
import type { InferenceResult } from '../pass/inference.ts'
import type { Judgement } from '../reviewer/judgement.ts'
import type { ReviewerInference, ReviewerInput } from '../reviewer/reviewer-inference.ts'
import { buildSystemPrompt, type ReviewerContext } from '../reviewer/reviewer-prompt.ts'
import { HybridInference } from './hybrid-inference.ts'
import { instructions, thresholdFor } from './jev-questions.ts'
import { notificationQuestion, reviewDecision } from './review-decision.ts'
import { URGENCY_RUBRIC } from './urgency-scale.ts'

/** Judges threads for the Reviewer. */
export class JevReviewerInference extends HybridInference<ReviewerInput, Judgement> implements ReviewerInference {
  /**
   * The agent's floor can only raise the bar: a floor of 0.7 still gives a threshold of 0.8, one
   * of 0.9 gives 0.9.
   */
  async infer(input: ReviewerInput): Promise<InferenceResult> {
    const { context, confidenceFloor } = input
    const threshold = thresholdFor(confidenceFloor)
    const decisions = await this.evaluate(input, reviewQuestions(context), (result) =>
      reviewDecision(result, context.notificationRules, threshold),
    )
    // Decisions are matched to threads by position, so they must stay in the order of
    // `input.threads`.
    return this.combine(input, decisions, 'classifications')
  }
}

function reviewQuestions(context: ReviewerContext): JevQuestions {
  const prompt = buildSystemPrompt(context)
  const ask = (question: string) => instructions(prompt, question)
  // Named by the rule's place in the list, not by its id. The answers are read against the same
  // list, so it mustn't be filtered or sorted in between.
  const notifications = context.notificationRules.map(({ text }, index) => [
    notificationQuestion(index),
    {
      type: 'noul' as const,
      instructions: ask(`Does the correspondence clearly match this notification rule of the user's? ${text}`),
    },
  ])
  return {
    category: { type: 'choice', instructions: ask('Which category fits?'), criteria: CATEGORIES },
    urgency: {
      type: 'score',
      instructions: ask('How much does this thread need the user personally? Apply the ordered anchors.'),
      criteria: URGENCY_RUBRIC,
    },
    safety: {
      type: 'noul',
      instructions: ask("Is this a safety, injury, workers' compensation or regulatory compliance matter?"),
    },
    deadline: {
      type: 'noul',
      instructions: ask(
        'Does it state or imply a deadline for a reply or an action, including a relative date or a contractual window?',
      ),
    },
    ...Object.fromEntries(notifications),
  }
}

/**
 * The service chooses by these texts, so a change of wording can change decisions. The type
 * demands a text for each category.
 */
const CATEGORIES: Readonly<Record<TriageCategory, string>> = {
  needs_decision:
    'Only the user can choose. Weigh the consequences of doing nothing, not merely a request to confirm receipt.',
  needs_reply: 'A response is needed, but no judgement call.',
  waiting: 'Parked on someone else. Nothing for the user yet.',
  fyi: 'Worth knowing. No action is needed.',
  untracked: 'Bulk, marketing or automated mail with nothing to track.',
}
