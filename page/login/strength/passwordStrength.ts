/*
 * Turns a password into a score, a translated level and at most two hints. The form's own rule
 * decides validity, while the zxcvbn estimator supplies the score and names its advice by ids,
 * which the two tables map to text keys. Texts are looked up during the call, so a caller must
 * rate again after a change of language.
 */
import { ZxcvbnFactory } from '@zxcvbn-ts/core';
import { adjacencyGraphs, dictionary } from '@zxcvbn-ts/language-common';
import { validatePassword } from '../formRules';
import { type LoginTextKey, loginT } from '../texts/loginT';

/** The estimator's time grows steeply with the length, and a longer password is strong or not by its beginning. */
const RATED_LENGTH = 100;

/**
 * The position is the score: 0 gives veryWeak, 4 gives veryStrong.
 */
const LEVELS = ['veryWeak', 'weak', 'fair', 'strong', 'veryStrong'] as const;

// Without translations the estimator names its advice by these ids, which leaves the language to our own texts.
const WARNINGS: Record<string, LoginTextKey> = {
  straightRow: 'password.feedback.keyboard',
  keyPattern: 'password.feedback.shortKeyboard',
  simpleRepeat: 'password.feedback.repeats',
  extendedRepeat: 'password.feedback.repeatPattern',
  sequences: 'password.feedback.sequence',
  recentYears: 'password.feedback.recentYears',
  dates: 'password.feedback.dates',
  topTen: 'password.feedback.common10',
  topHundred: 'password.feedback.common100',
  common: 'password.feedback.commonPassword',
  similarToCommon: 'password.feedback.similar',
  wordByItself: 'password.feedback.word',
  namesByThemselves: 'password.feedback.name',
  commonNames: 'password.feedback.names',
};

/**
 * Kept apart from the warnings because ids such as "dates" occur in both, with different texts.
 */
const SUGGESTIONS: Record<string, LoginTextKey> = {
  useWords: 'password.feedback.useWords',
  noNeed: 'password.feedback.noNeedSymbols',
  anotherWord: 'password.feedback.addWords',
  capitalization: 'password.feedback.capitalization',
  allUppercase: 'password.feedback.allUpper',
  reverseWords: 'password.feedback.reversed',
  l33t: 'password.feedback.substitution',
  repeated: 'password.feedback.avoidRepeat',
  sequences: 'password.feedback.avoidSequences',
  recentYears: 'password.feedback.avoidRecentYears',
  associatedYears: 'password.feedback.avoidYears',
  dates: 'password.feedback.avoidDates',
  longerKeyboardPattern: 'password.feedback.longerKeyboard',
};

export interface PasswordStrength {
  /** 0 to 4. */
  score: number;
  label: string;
  /**
   * Follows the form's rule alone, not the score: "password" scores very weak and is valid all the
   * same.
   */
  isValid: boolean;
  /** At most two hints, the more urgent first. */
  feedback: string[];
}

/**
 * Built once for the module, as preparing the dictionaries for each keystroke would be wasteful.
 */
const estimator = new ZxcvbnFactory({ dictionary, graphs: adjacencyGraphs, maxLength: RATED_LENGTH });

export function evaluatePasswordStrength(password: string): PasswordStrength {
  if (!password) return { score: 0, label: '', isValid: false, feedback: [] };

  const tooShort = validatePassword(password);
  const { score, feedback } = estimator.check(password);
  // An id without an entry, or a missing warning, gives undefined here and is dropped in the next
  // step.
  const advice = [WARNINGS[feedback.warning ?? ''], ...feedback.suggestions.map((id) => SUGGESTIONS[id])];
  // The order is the priority: the form's complaint, then the warning, then suggestions. For
  // "12345" the length message therefore comes first, whatever the estimator says.
  const hints = [tooShort, ...advice.map((key) => key && loginT(key))].filter((hint) => hint !== undefined);
  return {
    score,
    label: loginT(`password.levels.${LEVELS[score]}`),
    isValid: !tooShort,
    feedback: [...new Set(hints)].slice(0, 2),
  };
}
