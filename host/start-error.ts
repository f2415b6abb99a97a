/** A reason not to start that the user can act on. It is printed as one line, without a stack trace. */
export class StartError extends Error {}
