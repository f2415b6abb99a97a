/** As little as a page with React can be: what opening the app is compared with. */
import { useState } from 'react';
import { createRoot } from 'react-dom/client';

function StartButton() {
  const [isOn, setOn] = useState(false);
  return <button aria-label={isOn ? 'Stop' : 'Start'} onClick={() => setOn(!isOn)} />;
}

createRoot(document.getElementById('root')!).render(<StartButton />);
