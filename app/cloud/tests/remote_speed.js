// remote_speed.js ADDRESS: opens the remote page over a weak line. Prints for each phone after how many milliseconds people
// can read it, and see its buttons and the live picture, and how many bytes the page has without pictures.
const phones = require('../../../testing/phones/phones.js');

phones.run(phones.onEachPhone({isWeChat: true, isWeak: true}, async ({name, page}) => {
    await page.evaluateOnNewDocument(() => {
        const look = () => {
            const title = document.querySelector('h1'), picture = document.querySelector('.picture');
            if (!window.readable && title && title.textContent) window.readable = performance.now();
            if (document.querySelector('footer button') && picture.naturalWidth) window.usable = performance.now();
            else requestAnimationFrame(look);
        };
        requestAnimationFrame(look);
    });
    await page.goto(process.argv[2]);
    await page.waitForFunction(() => window.usable, {timeout: 60000, polling: 100});
    const {readable, usable, bytes} = await page.evaluate(() =>
        ({readable, usable, bytes: performance.getEntriesByType('navigation')[0].encodedBodySize}));
    console.log(name, Math.round(readable), Math.round(usable), bytes);
}));
