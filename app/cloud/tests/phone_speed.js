// phone_speed.js ADDRESS: opens an event's page over a weak line. Prints for each phone after how many milliseconds people
// can read it and see the first row of pictures, and how many bytes the page has without them.
const phones = require('../../../testing/phones/phones.js');

phones.run(phones.onEachPhone({isWeChat: true, isWeak: true}, async ({name, page}) => {
    await page.evaluateOnNewDocument(() => {
        const look = () => {
            const title = document.querySelector('.head h2');
            if (!window.readable && title && title.textContent) window.readable = performance.now();
            if (document.querySelectorAll('img.there').length >= 3) window.firstRow = performance.now();
            else requestAnimationFrame(look);
        };
        requestAnimationFrame(look);
    });
    await page.goto(process.argv[2]);
    await page.waitForFunction(() => window.firstRow, {timeout: 60000, polling: 100});
    const {readable, firstRow, bytes} = await page.evaluate(() =>
        ({readable, firstRow, bytes: performance.getEntriesByType('navigation')[0].encodedBodySize}));
    console.log(name, Math.round(readable), Math.round(firstRow), bytes);
}));
