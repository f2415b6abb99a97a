/** A minimal React page: the baseline for the app's startup time. */
import { useState } from 'react';
import { createRoot } from 'react-dom/client';

function StartButton() {
  const [isOn, setOn] = useState(false);
  const label = isOn ? 'Stop' : 'Start';
  return (
    <button aria-label={label} onClick={() => setOn(!isOn)}>
      {label}
    </button>
  );
}

createRoot(document.getElementById('root')!).render(<StartButton />);
