import { cn } from '../ui/cn';
import styles from './CardText.module.css';
import { looksMarkdown } from './looksMarkdown';
import { MarkdownView } from './MarkdownView';

/** The text of a card: formatted when it is markdown, otherwise exactly as written. */
export function CardText({ text, className }: { text: string; className?: string }) {
  if (looksMarkdown(text)) {
    return <MarkdownView source={text} className={cn(styles.formatted, className)} />;
  }
  return <span className={cn(styles.plain, className)}>{text}</span>;
}
