import type { Rule } from 'eslint';

/** After an answer the person may be elsewhere: a way on comes only behind the question whether they are still there. */
export const noLateWay: Rule.RuleModule = {
  meta: {
    type: 'problem',
    schema: [],
    messages: { late: 'The person may have gone on meanwhile: ask `isCurrent()` first (`usePageTurns`).' },
  },
  create(context) {
    /** For each function around the place that is read: whether an answer has come there, and nobody has asked since. */
    const isAnswered: boolean[] = [];
    return {
      ':function': () => void isAnswered.push(false),
      ':matches(CallExpression[callee.property.name="then"]) > :function.arguments': () => void (isAnswered[isAnswered.length - 1] = true),
      ':function:exit': () => void isAnswered.pop(),
      'AwaitExpression:exit': () => void (isAnswered[isAnswered.length - 1] = true),
      'CallExpression[callee.name=/^is[A-Z]/][arguments.length=0]': () => void (isAnswered[isAnswered.length - 1] = false),
      'CallExpression[callee.object.name="router"][callee.property.name=/^(push|replace|back)$/]'(node: Rule.Node) {
        if (isAnswered.at(-1)) context.report({ node, messageId: 'late' });
      },
    };
  },
};
