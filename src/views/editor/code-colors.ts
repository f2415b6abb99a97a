import { HighlightStyle } from '@codemirror/language';
import { tags } from '@lezer/highlight';

/** Maps syntax tags to colours. The colours are defined in CodeEditor.module.css. */
export const codeColors = HighlightStyle.define([
  { tag: tags.comment, color: 'var(--code-comment)', fontStyle: 'italic' },
  { tag: [tags.keyword, tags.definitionKeyword, tags.modifier], color: 'var(--code-keyword)' },
  { tag: [tags.bool, tags.null, tags.atom], color: 'var(--code-literal)' },
  { tag: [tags.string, tags.regexp, tags.content], color: 'var(--code-string)' },
  { tag: [tags.number, tags.propertyName, tags.typeName], color: 'var(--code-name)' },
  { tag: [tags.function(tags.variableName), tags.labelName, tags.meta], color: 'var(--code-title)' },
  { tag: [tags.className, tags.standard(tags.variableName)], color: 'var(--code-class)' },
  { tag: tags.invalid, color: 'var(--code-invalid)' },
]);
